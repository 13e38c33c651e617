import { blockReload } from '../../../shell/boot/reload-guard';
import { videoEnding } from '../../../shell/device/record';
import { saveFile } from '../../../shell/device/save';
import { must } from '../../../shell/dom/query';
import { withBusyButton } from '../../../shell/ui/busy-button';
import type { Copia } from './copies';

/** A finished recording. */
interface Arquivo {
  blob: Blob;
  /** Of the room in which it was recorded. */
  codigo: string;
  mb: string;
  /** When it was finished, as its entry of the library says. */
  em: number;
  isSaved: boolean;
  /** Lets the page reload and close again. */
  unblock(): void;
  copia: Copia;
}

let arquivo: Arquivo | null = null;

/** One that was downloaded before this page was opened: `ler` makes `arquivo` of its copy. */
let anterior: (Pick<Arquivo, 'em' | 'copia'> & { ler(): unknown }) | undefined;

const megabytes = ({ size }: Blob) => (size / 1048576).toFixed(1);

/** Puts a recording behind the download buttons, in place of the one before. */
export function oferecerArquivo(blob: Blob, codigo: string, em: number, copia: Copia, isSaved = !blob.size) {
  baixarAnterior(); // it was finished only after this recording had begun
  const unblock = isSaved ? () => {} : blockReload('recording');
  arquivo = { blob, codigo, em, mb: megabytes(blob), isSaved, unblock, copia };
  desenharDownload();
  return arquivo.mb;
}

/** Whether this recording still waits to be saved. */
export const isWaiting = (em: number) => arquivo?.em === em && !arquivo.isSaved;

/** Offers a recording that was downloaded before this page was opened: the download may have failed. */
export function oferecerDeNovo(baixada: typeof anterior) {
  anterior = baixada;
  if (!arquivo) must('#baixarInicio').hidden = false;
}

/** Whoever removes a recording from the library is not offered it again. If this page has read it, it can be saved until that closes. */
export function esquecerCopia(em: number) {
  const offered = arquivo ?? anterior;
  if (offered?.em !== em) return;
  offered.copia.apagar();
  if (!arquivo) must('#baixarInicio').hidden = true;
}

async function baixar() {
  if (!arquivo) await anterior?.ler();
  salvar();
}

function salvar() {
  if (!arquivo?.blob.size) return; // nothing was recorded, or its copy has left the device meanwhile
  // By the clock of Greenwich, as "2026-07-18-22-05".
  const stamp = new Date().toISOString().slice(0, 16).replace(/[T:]/g, '-');
  saveFile(arquivo.blob, `vorale-estudio-${arquivo.codigo}-${stamp}.${videoEnding(arquivo.blob)}`);
  if (!arquivo.isSaved) {
    arquivo.unblock();
    arquivo.copia.marcarBaixada();
  }
  arquivo.isSaved = true;
  desenharDownload();
}

/** Saves a recording that another one is about to replace. True if there was one. */
export function baixarAnterior() {
  const isNeeded = !!arquivo && !arquivo.isSaved;
  if (isNeeded) salvar();
  return isNeeded;
}

/** Both buttons stay after a download, which may have failed: no browser tells the page. */
function desenharDownload() {
  if (!arquivo) return;
  const [director, start] = [must<HTMLButtonElement>('#baixar'), must<HTMLButtonElement>('#baixarInicio')];
  for (const button of [director, start]) button.textContent = `Baixar gravação (${arquivo.mb} MB)`;
  director.disabled = !arquivo.blob.size;
  director.hidden = false;
  start.hidden = !arquivo.blob.size;
}

export function wireFile() {
  for (const id of ['#baixar', '#baixarInicio']) {
    const button = must<HTMLButtonElement>(id);
    button.addEventListener('click', () => withBusyButton(button, baixar));
  }
}
