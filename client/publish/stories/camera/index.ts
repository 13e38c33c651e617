import { type Capture, canCapture, capture } from '../../../shell/device/capture';
import { canRecord, type Recording, record } from '../../../shell/device/record';
import { must } from '../../../shell/dom/query';
import { element, html, put } from '../../../shell/html';
import { latest } from '../../../shell/net/latest';
import { showError } from '../../../shell/request';
import { showSheet } from '../../../shell/sheet';
import { avisoRapido } from '../../../shell/toast';
import { icon } from '../../../shell/ui/icon';
import type { VoraleLiveEffects } from '../../effects';
import view from './camera.html';
import '../full-screen.css';
import './camera.css';

const VIDEO_SECONDS = 3;

const modal = element<HTMLDialogElement>(view);
const video = must<HTMLVideoElement>('video', modal);
const shutter = must<HTMLButtonElement>('[name=shutter]', modal);

/** Each stream has a signal, which flipping and closing abort. That releases the camera, also during its permission prompt. */
const nextStream = latest();

const camera = {
  stream: null as MediaStream | null,
  effects: null as ReturnType<typeof VoraleLiveEffects.criar> | null,
  recording: null as Recording | null,
  front: true,
  onCapture: (_: File): unknown => undefined,
};

/** Opens the camera over the page. The photo or the short video goes to `onCapture`. */
export function abrirVovovoCameraModal(onCapture: (file: File) => unknown) {
  if (!canCapture()) return avisoRapido('Câmera não suportada neste navegador. Escolha da galeria.');
  Object.assign(camera, { onCapture, front: true });
  document.body.append(modal);
  showSheet(modal);
  setMode('photo');
  return startStream();
}

async function startStream() {
  const signal = nextStream();
  clearStage();
  modal.dataset.mirrored = String(camera.front);
  const effectsLoaded = import('../../effects').catch(() => null); // without them it is a plain camera
  try {
    const { stream } = await captureCamera(signal);
    camera.stream = video.srcObject = stream;
    await effectsLoaded;
    if (signal.aborted) return;
    startEffects();
    shutter.disabled = false;
  } catch {
    if (signal.aborted || !modal.open) return;
    modal.close();
    avisoRapido('Não foi possível acessar a câmera. Libere a permissão no navegador.');
  }
}

async function captureCamera(signal: AbortSignal): Promise<Capture> {
  const picture = { facingMode: camera.front ? 'user' : 'environment', width: { ideal: 720 }, height: { ideal: 1280 } };
  const options = { signal, onTaken: () => modal.close() };
  try {
    return await capture({ video: picture, audio: true }, options);
  } catch (error) {
    if ((error as Error).name !== 'NotFoundError') throw error;
    return capture({ video: picture }, options); // many desktops have a camera and no microphone
  }
}

function startEffects() {
  camera.effects = window.VoraleLiveEffects?.criar(video, must('.gallery', modal)) ?? null;
  camera.effects?.engine.setMirror(camera.front);
  if (camera.effects) video.after(camera.effects.engine.canvas);
}

function clearStage() {
  const { effects } = camera;
  effects?.engine.destroy();
  effects?.ui?.destroy();
  effects?.engine.canvas.remove();
  Object.assign(camera, { stream: null, effects: null });
  video.srcObject = null;
  shutter.disabled = true;
}

function setMode(mode: 'photo' | 'video') {
  const isPhoto = mode === 'photo';
  modal.dataset.mode = mode;
  must('.mode', modal).textContent = isPhoto ? '📸 Modo Foto' : '🎥 Vídeo 3s';
  put(must('[name=mode]', modal), isPhoto ? html`${icon('video')}Trocar para Vídeo 3s` : html`${icon('camera')}Trocar para Foto`);
  put(shutter, icon(isPhoto ? 'camera' : 'video'));
}

async function takePhoto() {
  const { stream, effects } = camera;
  shutter.disabled = true;
  put(shutter, icon('clock'));
  const photo = await (effects ? effects.engine.capturarFoto(0.92) : copyFrame());
  if (camera.stream !== stream) return setMode('photo'); // closed or flipped meanwhile
  modal.close();
  if (photo) camera.onCapture(new File([photo], `vovovo-${Date.now()}.jpg`, { type: 'image/jpeg' }));
  else avisoRapido('Erro ao capturar foto.');
}

function copyFrame() {
  const canvas = document.createElement('canvas');
  canvas.width = video.videoWidth || 720;
  canvas.height = video.videoHeight || 1280;
  canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height);
  return new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.9));
}

async function recordVideo() {
  const { stream, effects } = camera;
  if (!stream || !canRecord()) return avisoRapido('Este navegador não grava vídeo. Escolha da galeria.');
  const showCountdown = (elapsed: number) => {
    shutter.textContent = `${Math.max(1, VIDEO_SECONDS - elapsed)}s`;
  };
  camera.recording = record(effects?.engine.obterStreamProcessado(stream) ?? stream, {
    maxSeconds: VIDEO_SECONDS,
    onSecond: showCountdown,
  });
  modal.dataset.recording = 'true';
  showCountdown(0);
  const { blob } = await camera.recording.finished.finally(() => {
    camera.recording = null;
    delete modal.dataset.recording;
    modal.close();
  });
  if (blob.size) camera.onCapture(new File([blob], `vovovo-video-${Date.now()}.webm`, { type: 'video/webm' }));
}

const taps: Record<string, () => unknown> = {
  close: () => modal.close(),
  mode: () => setMode(modal.dataset.mode === 'photo' ? 'video' : 'photo'),
  flip: () => {
    camera.front = !camera.front;
    return startStream();
  },
  shutter: () => (modal.dataset.mode === 'photo' ? takePhoto() : recordVideo()).catch(showError),
};

modal.addEventListener('click', ({ target }) => {
  const { name = '' } = (target as Element).closest('button') ?? {};
  if (name === 'close' || !camera.recording) taps[name]?.();
});

video.addEventListener('resize', () => {
  const { videoWidth, videoHeight } = video;
  if (videoWidth) must('.stage', modal).style.setProperty('--ratio', `${videoWidth} / ${videoHeight}`);
});

modal.addEventListener('close', () => {
  void camera.recording?.stop().catch(() => {}); // `recordVideo` keeps what was recorded, or reports the failure
  nextStream();
  clearStage();
  modal.remove();
});
