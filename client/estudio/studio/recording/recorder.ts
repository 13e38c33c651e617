import { blockReload, isAnyTabRecording } from '../../../shell/boot/reload-guard';
import { must } from '../../../shell/dom/query';
import { wait } from '../../../shell/dom/timing';
import { fmtRelogio } from '../../../shell/format';
import { withBusyButton } from '../../../shell/ui/busy-button';
import { contaConhecida } from '../account';
import { trackOf } from '../devices/consent';
import { avisar, fixarAviso } from '../notice';
import { api } from '../request';
import { ajustes } from '../settings';
import { garantirAudio, retomarAudio } from '../sound/mix';
import { aplicarTroca } from '../stage/direction';
import { studio } from '../state';
import { type Copia, createCopies, findKept } from './copies';
import { baixarAnterior, oferecerArquivo, oferecerDeNovo, wireFile } from './file';
import { registradaDesde, registrarGravacao, wireLibrary } from './library';
import { createVideoFile } from './webm';

const FRAME_RATE = 30;
const CHUNK_MS = 1000;
const DEFAULT_MBPS = 5;
/** A busy phone takes seconds for the first frame, and a recorder that is stopped before it leaves an empty file: stopping waits. */
const FIRST_FRAME_MS = 10_000;
/** Where a computer has no sound output, Firefox never resumes the sound: the picture is recorded all the same. */
const SOUND_WAIT_MS = 1000;
const SEM_ESPACO = 'Falta espaço neste aparelho. Termine a gravação e baixe-a logo.';
const MIME_TYPES = ['video/webm;codecs=vp9,opus', 'video/webm;codecs=vp8,opus', 'video/webm', 'video/mp4'];

interface Gravacao {
  recorder: MediaRecorder;
  /** The room and the programme's name are gone when leaving has ended the recording. */
  codigo: string;
  titulo: string;
  /** When the first data came or the recorder resumed, by `performance.now()`, and how much it had recorded by then. */
  inicio: number;
  acumulado: number;
  /** The file has its first frame. */
  comecou: Promise<void>;
  /** Settles when the room knows of the recording, or cannot be told. */
  confirmada: Promise<unknown>;
  timer: number;
}

/** The recording that runs or is paused. */
let gravacao: Gravacao | null = null;

/** Shape and size of the programme cannot change meanwhile. */
export const isGravando = () => !!gravacao;

const compativel = () => 'MediaRecorder' in window && 'captureStream' in HTMLCanvasElement.prototype;

const isStageEmpty = () => studio.cena === 'destaque' && !studio.noAr;

async function iniciarGravacao() {
  if (!compativel()) {
    return avisar(
      'Este aparelho não consegue montar o arquivo (falta captura de canvas ou MediaRecorder). Use um celular mais novo ou um computador como diretor.',
    );
  }
  if (!studio.conexoes.size && !studio.streamLocal)
    return avisar('Coloque uma câmera no palco antes de gravar: toque em "diretor" para abrir a sua.');
  // Whoever is alone and has opened their camera wants to be in the picture.
  if (isStageEmpty() && !studio.conexoes.size && trackOf('video')) aplicarTroca(studio.meuSub, 'corte');
  // Made now if there is no sound yet: a microphone that opens later is then heard in the file.
  const audio = garantirAudio();
  await Promise.race([retomarAudio(), wait(SOUND_WAIT_MS)]);
  const { codigo } = studio;
  if (!codigo || gravacao) return; // the room has ended meanwhile

  const stream = capturarPalco(audio?.som);
  if (!stream) return avisar('Não consegui capturar o palco neste navegador.');
  try {
    const recorder = new MediaRecorder(stream, {
      mimeType: MIME_TYPES.find((type) => MediaRecorder.isTypeSupported(type)),
      videoBitsPerSecond: Math.round((Number(ajustes.bitrate) || DEFAULT_MBPS) * 1_000_000),
    });
    recorder.start(CHUNK_MS);
    acompanhar(recorder, codigo);
  } catch (error) {
    avisar(`Não consegui iniciar a gravação: ${(error as Error).message}`);
  }
}

/** The programme as it is drawn and mixed. */
function capturarPalco(som?: MediaStream) {
  try {
    const picture = must<HTMLCanvasElement>('#monitor').captureStream(FRAME_RATE);
    return new MediaStream([...picture.getTracks(), ...(som?.getTracks() ?? [])]);
  } catch {
    return null; // the browser has no such capture, or a picture of another site has tainted the stage
  }
}

/** Follows a recorder that has just started, to its file. */
function acompanhar(recorder: MediaRecorder, codigo: string) {
  const saved = baixarAnterior() ? 'A gravação anterior foi salva nos seus downloads.' : '';
  avisar(`${saved} ${isStageEmpty() ? 'Gravando só o fundo: toque duas vezes numa câmera para ela entrar no palco.' : ''}`.trim());
  const titulo = must('#nomePrograma').textContent.trim();
  const copies = createCopies(studio.meuSub, { codigo, titulo }, () => fixarAviso('espaco', SEM_ESPACO));
  const file = createVideoFile(recorder, copies.add);
  const allowClosing = blockReload('recording');
  const nova: Gravacao = {
    recorder,
    codigo,
    titulo,
    inicio: Infinity,
    acumulado: 0,
    comecou: file.begun,
    confirmada: avisarSala(codigo, true).catch((error) => {
      if (gravacao === nova) avisar(`A gravação está rolando, mas a sala não confirmou: ${error.message}`);
    }),
    timer: window.setInterval(tiqueTempo, 1000),
  };
  gravacao = nova;
  void file.begun.then(() => {
    nova.inicio = performance.now();
  });
  marcarGravando('gravando');
  recorder.ondataavailable = ({ data }) => data.size && file.add(data);
  recorder.onstop = async () => {
    if (gravacao === nova) pararGravacao(); // it has stopped by itself
    for (const track of recorder.stream.getVideoTracks()) track.stop(); // the sound goes on, for the next recording
    const blob = await file.finish();
    fixarAviso('espaco', '');
    finalizarArquivo(blob, nova, copies);
    allowClosing();
  };
}

const avisarSala = (codigo: string, gravando: boolean) => api(`/api/estudio/salas/${codigo}/gravando`, { gravando });

/** Ends the recording, if there is one. Its file is ready a moment later, also when the room is left meanwhile. */
export function pararGravacao() {
  if (!gravacao) return;
  const { recorder, comecou, codigo, confirmada, timer } = gravacao;
  gravacao = null;
  void Promise.race([comecou, wait(FIRST_FRAME_MS)]).then(() => recorder.state !== 'inactive' && recorder.stop());
  window.clearInterval(timer);
  marcarGravando('pronto');
  // After the news of its start, or the room would believe that one. A room that was left needs none.
  void confirmada.then(() => studio.codigo === codigo && avisarSala(codigo, false)).catch(() => {});
}

function alternarPausa() {
  if (!gravacao) return;
  const { recorder } = gravacao;
  if (recorder.state === 'recording') {
    gravacao.acumulado = duracao(gravacao);
    recorder.pause();
    marcarGravando('pausado');
  } else {
    gravacao.inicio = performance.now();
    recorder.resume();
    marcarGravando('gravando');
  }
}

function marcarGravando(status: 'gravando' | 'pausado' | 'pronto') {
  const isOn = status !== 'pronto';
  must('#gravar').classList.toggle('gravando', isOn);
  must('#gravar .rotulo').textContent = isOn ? 'Parar' : 'Gravar';
  must('#statusGravacao').textContent = status;
  must('#pausar').textContent = status === 'pausado' ? 'Retomar' : 'Pausar';
  must('#pausar').hidden = !isOn;
  must('#tempo').hidden = !isOn;
  tiqueTempo();
}

const duracao = ({ recorder, inicio, acumulado }: Gravacao) =>
  acumulado + (recorder.state === 'recording' ? Math.max(0, performance.now() - inicio) : 0);

function tiqueTempo() {
  if (!gravacao) return;
  must('#tempo').textContent = fmtRelogio(duracao(gravacao) / 1000);
}

function finalizarArquivo(blob: Blob, { codigo, titulo }: Gravacao, copia: Copia) {
  const em = Date.now();
  const mb = oferecerArquivo(blob, codigo, em, copia);
  if (blob.size) registrarGravacao(titulo, em, mb);
  const text = blob.size
    ? `Gravação pronta: ${mb} MB. Toque em "Baixar gravação" antes de fechar a aba.`
    : 'A gravação saiu vazia. Tente de novo.';
  // On the start screen it may follow the reason why the room has ended.
  avisar(studio.papel ? text : `${must('#aviso').textContent} ${text}`.trim());
}

/** Offers a recording whose page was closed or has crashed before it was saved, or the last one that was downloaded. */
async function recuperarGravacao() {
  const sub = await contaConhecida;
  if (!sub || (await isAnyTabRecording())) return; // it may be that one
  const kept = await findKept(sub);
  if (!kept) return;
  const { codigo, titulo, inicio, foiBaixada, copia, lerChunks } = kept;
  const registrada = registradaDesde(inicio);
  const em = registrada ?? Date.now();

  async function oferecer() {
    const file = createVideoFile({ mimeType: '' });
    for (const chunk of await lerChunks()) file.add(chunk);
    const blob = await file.finish();
    const mb = oferecerArquivo(blob, codigo, em, copia, foiBaixada);
    if (!registrada && blob.size) registrarGravacao(titulo, em, mb);
    if (!blob.size) avisar('Esta gravação não está mais neste aparelho.');
    return mb;
  }

  if (foiBaixada) return oferecerDeNovo({ em, copia, ler: oferecer });
  const mb = await oferecer();
  if (!studio.papel) avisar(`Uma gravação não foi salva antes de a página fechar: ${mb} MB. Toque em "Baixar gravação".`);
}

/** The recording panel, the buttons that save its file, and the library of the start screen. */
export function wireRecording() {
  wireFile();
  wireLibrary();
  const button = must<HTMLButtonElement>('#gravar');
  button.addEventListener('click', ({ detail }) => {
    if (detail > 1) return; // the second half of a double click would undo the first
    if (gravacao) pararGravacao();
    else void withBusyButton(button, iniciarGravacao);
  });
  must('#pausar').addEventListener('click', alternarPausa);
  addEventListener('pagehide', pararGravacao);
  recuperarGravacao().catch(() => {}); // the next start tries again
}
