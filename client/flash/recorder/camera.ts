import { createLiveCamera } from '../../publish';
import { keepAwake } from '../../shell/device/awake';
import { canCapture } from '../../shell/device/capture';
import { canRecord, type Recording, record } from '../../shell/device/record';
import { fmtRelogio } from '../../shell/format';
import { avisoRapido } from '../../shell/toast';
import { chooseLength, flashDuracao, offerLengths } from './lengths';
import { button, el, openPanel, panel } from './panel';
import { keepClip, showClip, tellKept } from './sheet';

let recording: Recording | undefined;
/** Whether another feature took the microphone from the recording: its preview must not sound into that. */
let wasTaken = false;

/** Its styles are also the sheet's, so that one waits for them as well. */
const camera = await createLiveCamera(panel, onTaken);

const PROBLEMS: Record<string, string> = {
  NotAllowedError: 'A câmera/microfone está bloqueada para este site. Libere a permissão no navegador.',
  NotFoundError: 'Nenhuma câmera foi encontrada neste aparelho.',
  NotReadableError: 'A câmera está em uso por outro aplicativo.',
};

const showClock = (seconds: number) => {
  el('.clock').textContent = fmtRelogio(seconds);
};

/** Opens the recorder with its camera running; true when there is a picture to record. */
export async function openCamera(): Promise<boolean> {
  openPanel('camera');
  offerLengths();
  showClock(0);
  if (!canCapture() || !canRecord()) {
    avisoRapido('Gravação pela câmera não é suportada neste navegador. Use a Galeria para escolher um vídeo.', 6000);
    return false;
  }
  if (camera.stream) return true;
  try {
    if (!(await startCamera())) return false;
  } catch (error) {
    const reason = PROBLEMS[(error as Error).name] ?? 'Não foi possível acessar a câmera/microfone.';
    avisoRapido(`${reason} Você ainda pode escolher um vídeo na Galeria.`, 6000);
    return false;
  }
  void offerFlip();
  return true;
}

/** Nothing can be recorded until the effects are there: it would be another picture than the one on screen. */
async function startCamera() {
  const shutter = button('shutter');
  shutter.disabled = true;
  const started = await camera.start().catch((error) => {
    shutter.disabled = false; // the next tap tries again
    throw error;
  });
  if (started) shutter.disabled = false;
  return started;
}

/** A call has begun, say: what was recorded until now is kept. */
function onTaken() {
  if (!recording) return panel.close();
  wasTaken = true;
  void recording.stop();
}

/** Turning the camera around takes two of them. */
async function offerFlip() {
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => []);
  button('flip').hidden = devices.filter(({ kind }) => kind === 'videoinput').length < 2;
}

export async function flipCamera() {
  if (!camera.stream || recording) return;
  const flip = button('flip');
  flip.disabled = true;
  camera.front = !camera.front;
  await startCamera().catch(async () => {
    avisoRapido('Não foi possível virar a câmera neste aparelho.');
    camera.front = !camera.front;
    await startCamera().catch(() => {});
  });
  flip.disabled = false;
}

/** Records what the stage shows, until it is stopped or the chosen length is reached. */
export async function startRecording() {
  if (recording || !(await openCamera()) || recording) return;
  const stage = camera.captureStage();
  if (!stage) return;
  const current = record(stage, { maxSeconds: flashDuracao, onSecond: showClock });
  recording = current;
  wasTaken = false;
  showRecording(true);
  const letSleep = keepAwake();
  try {
    const { blob, seconds } = await current.finished;
    if (recording !== current) return; // the recorder was closed
    if (!blob.size) return avisoRapido('Não deu para gravar. Tente de novo.');
    camera.stop();
    keepClip(blob, { duracao: seconds || flashDuracao, filmed: true });
    if (panel.open) showClip('Gravação pronta. Escreva a legenda e publique.', wasTaken);
    else tellKept();
  } finally {
    letSleep();
    if (recording === current) recording = undefined;
    showRecording(!!recording);
  }
}

export const stopRecording = () => recording?.stop();

export const pickLength = (seconds: number) => chooseLength(seconds, !!recording);

function showRecording(isRecording: boolean) {
  panel.dataset.recording = String(isRecording);
  button('shutter').hidden = isRecording;
  button('stop').hidden = !isRecording;
  if (!isRecording) showClock(0);
}

/** Turns the camera off after the recorder has closed by itself, as Escape does. What was recorded until now is kept. */
export async function leaveCamera() {
  await recording?.stop().catch(() => {}); // first, or its last frames would be missing
  if (!panel.open) camera.stop();
}

/** Turns the camera off. A recording that runs is dropped. */
export function closeCamera() {
  const dropped = recording;
  recording = undefined;
  void dropped?.stop().catch(() => {});
  camera.stop();
}
