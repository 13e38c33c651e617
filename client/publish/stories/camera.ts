import { blockReload } from '../../shell/boot/reload-guard';
import { $ } from '../../shell/dom/query';
import { element } from '../../shell/html';
import { showSheet } from '../../shell/sheet';
import { avisoRapido } from '../../shell/toast';
import view from './camera.html';
import './full.css';
import './camera.css';

const SECONDS = 3;

const modal = element<HTMLDialogElement>(view);
const button = (name: string) => $<HTMLButtonElement>(`[name="${name}"]`, modal) as HTMLButtonElement;
const video = $<HTMLVideoElement>('video', modal) as HTMLVideoElement;

const camera = {
  stream: null as MediaStream | null,
  effects: null as ReturnType<NonNullable<Window['VoraleLiveEffects']>['criar']> | null,
  recorder: null as MediaRecorder | null,
  front: true,
  /** Grows with each start and with closing: a camera that answers late is switched off again. */
  started: 0,
  taken: (_: File): unknown => undefined,
};

/** Opens the camera over the page. What it takes, a photo or a few seconds of video, goes to `taken`. */
export function abrirVovovoCameraModal(taken: (file: File) => unknown) {
  if (!navigator.mediaDevices?.getUserMedia) return avisoRapido('Câmera não suportada neste navegador. Escolha da galeria.');
  Object.assign(camera, { taken, front: true });
  document.body.append(modal);
  showSheet(modal);
  setMode('photo');
  return start();
}

async function start() {
  const mine = ++camera.started;
  switchOff();
  modal.dataset.mirrored = String(camera.front);
  const effects = import('../effects').catch(() => null); // without them it is a plain camera
  try {
    const stream = await askForCamera();
    if (mine !== camera.started) return stopTracks(stream);
    camera.stream = video.srcObject = stream;
    await effects;
    if (mine !== camera.started) return;
    startEffects();
    button('shutter').disabled = false;
  } catch {
    if (mine !== camera.started) return;
    modal.close();
    avisoRapido('Não foi possível acessar a câmera. Libere a permissão no navegador.');
  }
}

async function askForCamera() {
  const picture = { facingMode: camera.front ? 'user' : 'environment', width: { ideal: 720 }, height: { ideal: 1280 } };
  try {
    return await navigator.mediaDevices.getUserMedia({ video: picture, audio: true });
  } catch (error) {
    if ((error as Error).name !== 'NotFoundError') throw error;
    return navigator.mediaDevices.getUserMedia({ video: picture }); // many desks have a camera and no microphone
  }
}

function stopTracks(stream: MediaStream | null) {
  for (const track of stream?.getTracks() ?? []) track.stop();
}

function startEffects() {
  camera.effects = window.VoraleLiveEffects?.criar(video, $('.effects', modal) as HTMLElement) ?? null;
  camera.effects?.engine.setMirror(camera.front);
  if (camera.effects) video.after(camera.effects.engine.canvas);
}

function switchOff() {
  const { stream, effects } = camera;
  stopTracks(stream);
  effects?.engine.destroy();
  effects?.ui?.destroy();
  effects?.engine.canvas.remove();
  Object.assign(camera, { stream: null, effects: null });
  video.srcObject = null;
  button('shutter').disabled = true;
}

function setMode(mode: 'photo' | 'video') {
  const takesPhotos = mode === 'photo';
  modal.dataset.mode = mode;
  ($('.tag', modal) as HTMLElement).textContent = takesPhotos ? '📸 Modo Foto' : '🎥 Vídeo 3s';
  button('mode').textContent = takesPhotos ? 'Trocar para Vídeo 3s' : 'Trocar para Foto';
  button('shutter').textContent = takesPhotos ? '📸' : '⏺️';
}

async function takePhoto() {
  const mine = camera.started;
  button('shutter').disabled = true;
  button('shutter').textContent = '⏳';
  const photo = await (camera.effects ? camera.effects.engine.capturarFoto(0.92) : copyFrame());
  if (mine !== camera.started) return; // closed meanwhile
  modal.close();
  if (photo) camera.taken(new File([photo], `vovovo-${Date.now()}.jpg`, { type: 'image/jpeg' }));
  else avisoRapido('Erro ao capturar foto.');
}

function copyFrame() {
  const canvas = document.createElement('canvas');
  canvas.width = video.videoWidth || 720;
  canvas.height = video.videoHeight || 1280;
  canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height);
  return new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.9));
}

function record() {
  const { stream, effects } = camera;
  if (!stream || !window.MediaRecorder) return avisoRapido('Este navegador não grava vídeo. Escolha da galeria.');
  const recorder = new MediaRecorder(effects?.engine.obterStreamProcessado(stream) ?? stream);
  const parts: Blob[] = [];
  const done = blockReload('recording');
  let left = SECONDS;
  let begun = false; // a busy phone takes a while until the first picture is there
  const clock = window.setInterval(() => {
    if (--left > 0) button('shutter').textContent = `${left}s`;
    else if (begun) recorder.stop();
  }, 1000);
  recorder.ondataavailable = ({ data }) => {
    parts.push(data);
    begun ||= recorder.state === 'recording';
  };
  recorder.onstop = () => {
    window.clearInterval(clock);
    done();
    camera.recorder = null;
    modal.close();
    if (begun) camera.taken(new File(parts, `vovovo-video-${Date.now()}.webm`, { type: 'video/webm' }));
  };
  camera.recorder = recorder;
  recorder.start(200);
  button('shutter').textContent = `${left}s`;
}

const taps: Record<string, () => unknown> = {
  close: () => modal.close(),
  mode: () => setMode(modal.dataset.mode === 'photo' ? 'video' : 'photo'),
  flip: () => {
    camera.front = !camera.front;
    return start();
  },
  shutter: () => (modal.dataset.mode === 'photo' ? takePhoto() : record()),
};

modal.addEventListener('click', ({ target }) => {
  const { name = '' } = (target as Element).closest('button') ?? {};
  if (name === 'close' || !camera.recorder) taps[name]?.(); // while it records, it can only be closed
});

video.addEventListener('resize', () => {
  const { videoWidth, videoHeight, parentElement: stage } = video;
  if (videoWidth) stage?.style.setProperty('--shape', `${videoWidth} / ${videoHeight}`);
});

// However it is closed, its light goes out. What was recorded until then is kept.
modal.addEventListener('close', () => {
  camera.started++;
  if (camera.recorder?.state === 'recording') camera.recorder.stop();
  switchOff();
  modal.remove();
});
