import { canCapture } from '../../../shell/device/capture';
import { canRecord, type Recording, record, videoFile } from '../../../shell/device/record';
import { must } from '../../../shell/dom/query';
import { element, html, put } from '../../../shell/html';
import { showError } from '../../../shell/request';
import { showSheet } from '../../../shell/sheet';
import { avisoRapido } from '../../../shell/toast';
import { icon } from '../../../shell/ui/icon';
import { createLiveCamera } from '../../camera';
import view from './camera.html';

const VIDEO_SECONDS = 3;

const modal = element<HTMLDialogElement>(view);
const video = must<HTMLVideoElement>('video', modal);
const shutter = must<HTMLButtonElement>('[name=shutter]', modal);
const camera = createLiveCamera(modal, () => modal.close());

let recording: Recording | null = null;
let deliver = (_: File): unknown => undefined;

/** Opens the camera over the page. The photo or the short video goes to `onCapture`. */
export function abrirVovovoCameraModal(onCapture: (file: File) => unknown) {
  if (!canCapture()) return avisoRapido('Câmera não suportada neste navegador. Escolha da galeria.');
  deliver = onCapture;
  camera.front = true;
  document.body.append(modal);
  showSheet(modal);
  setMode('photo');
  return startStream();
}

async function startStream() {
  shutter.disabled = true;
  try {
    if (await camera.start()) shutter.disabled = false;
  } catch {
    if (!modal.open) return;
    modal.close();
    avisoRapido('Não foi possível acessar a câmera. Libere a permissão no navegador.');
  }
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
  if (photo) deliver(new File([photo], `vovovo-${Date.now()}.jpg`, { type: 'image/jpeg' }));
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
  const stage = camera.captureStage();
  if (!stage || !canRecord()) return avisoRapido('Este navegador não grava vídeo. Escolha da galeria.');
  const showCountdown = (elapsed: number) => {
    shutter.textContent = `${Math.max(1, VIDEO_SECONDS - elapsed)}s`;
  };
  recording = record(stage, { mimeTypes: ['video/webm', 'video/mp4'], maxSeconds: VIDEO_SECONDS, onSecond: showCountdown });
  modal.dataset.recording = 'true';
  showCountdown(0);
  const { blob } = await recording.finished.finally(() => {
    recording = null;
    delete modal.dataset.recording;
    modal.close();
  });
  if (blob.size) deliver(videoFile(blob, `vovovo-video-${Date.now()}`));
  else avisoRapido('Não deu para gravar. Tente de novo.');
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
  if (name === 'close' || !recording) taps[name]?.();
});

modal.addEventListener('close', () => {
  void recording?.stop().catch(() => {}); // `recordVideo` keeps what was recorded, or reports the failure
  camera.stop();
  modal.remove();
});
