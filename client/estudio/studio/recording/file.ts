import { blockReload } from '../../../shell/boot/reload-guard';
import { videoEnding } from '../../../shell/device/record';
import { saveFile } from '../../../shell/device/save';
import { must } from '../../../shell/dom/query';

/** A finished recording. It lies in this page alone until somebody saves it. */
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
  /** Erases the copy that outlives the page. */
  apagarCopia(): unknown;
}

let arquivo: Arquivo | null = null;

const megabytes = ({ size }: Blob) => (size / 1048576).toFixed(1);

/** Puts a recording behind the download buttons, in place of the one before. */
export function oferecerArquivo(blob: Blob, codigo: string, em: number, apagarCopia: () => unknown) {
  baixarAnterior(); // it was finished only after this recording had begun
  const unblock = blob.size ? blockReload('recording') : () => {};
  arquivo = { blob, codigo, em, mb: megabytes(blob), isSaved: !blob.size, unblock, apagarCopia };
  desenharDownload();
  return arquivo.mb;
}

/** Whether this recording still waits to be saved. */
export const isWaiting = (em: number) => arquivo?.em === em && !arquivo.isSaved;

/** Whoever removes a recording from the library is not offered it again. Until the page closes, it can still be saved. */
export const esquecerCopia = (em: number) => isWaiting(em) && arquivo?.apagarCopia();

function baixar() {
  if (!arquivo) return;
  // By the clock of Greenwich, as "2026-07-18-22-05".
  const stamp = new Date().toISOString().slice(0, 16).replace(/[T:]/g, '-');
  saveFile(arquivo.blob, `vorale-estudio-${arquivo.codigo}-${stamp}.${videoEnding(arquivo.blob)}`);
  if (!arquivo.isSaved) {
    arquivo.unblock();
    arquivo.apagarCopia();
  }
  arquivo.isSaved = true;
  desenharDownload();
}

/** Saves a recording that another one is about to replace. True if there was one. */
export function baixarAnterior() {
  const isNeeded = !!arquivo && !arquivo.isSaved;
  if (isNeeded) baixar();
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
  for (const id of ['#baixar', '#baixarInicio']) must(id).addEventListener('click', baixar);
}
