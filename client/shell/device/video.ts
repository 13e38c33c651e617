import { get } from '../request';
import { state } from '../state';
import { record } from './record';

const hasSeal = () => state.user?.badge === 'azul' || state.user?.badge === 'douro';

/** Whether the paid badge lets the person publish long clips; asked of the server once for each session. */
export async function carregarSelo(): Promise<boolean> {
  const { user } = state;
  if (!user) state.seloAtivo = false;
  if (state.seloAtivo !== null) return state.seloAtivo;
  const reply = await get<{ seloAtivo?: boolean }>('/api/selo/status').catch(() => null);
  const active = reply?.seloAtivo === true || hasSeal();
  if (state.user === user) state.seloAtivo = active; // another account may have signed in meanwhile
  return active;
}

/** The longest clip that the person may publish, in seconds. */
export const limiteDeClipe = () => (state.seloAtivo || hasSeal() ? 180 : 60);

/** Reads a local video's length and frame size; zeros stand for what the file does not state. */
export async function medirVideo(file: Blob) {
  const opened = await openVideo(file);
  if (!opened) return { ok: false, duration: 0, width: 0, height: 0 };
  const { video, close } = opened;
  const duration = Number.isFinite(video.duration) ? video.duration : 0; // a browser's own recording states Infinity
  const measure = { ok: true, duration, width: video.videoWidth, height: video.videoHeight };
  close();
  return measure;
}

/** Whether a local video has to be cut to `max` seconds. One that cannot be read is left to the server. */
export async function validarDuracaoVideo(file: Blob, max = 8.5) {
  const { ok, duration } = await medirVideo(file);
  return ok ? { ok: true, duration, precisa_cortar: duration > max } : { ok: true };
}

const CUT_MIME_TYPES = ['video/mp4;codecs=avc1', 'video/webm;codecs=vp9', 'video/webm;codecs=vp8', 'video/webm'];

/** Keeps the first `max` seconds of a local video, by playing and recording them. Where that fails, the file stays as it is. */
export async function cortarVideo(file: File, max = 8, onProgress?: (seconds: number, max: number) => void): Promise<File> {
  const opened = await openVideo(file);
  if (!opened) return file;
  const { video, close } = opened;
  try {
    // Without a frame size the browser plays the sound alone, and the cut would have no picture.
    if (video.duration <= max || !video.videoWidth) return file;
    // Not among TypeScript's types, since Safari lacks it.
    const stream = (video as HTMLVideoElement & { captureStream(): MediaStream }).captureStream();
    await video.play();
    const onSecond = (seconds: number) => onProgress?.(seconds, max);
    const { blob } = await record(stream, { mimeTypes: CUT_MIME_TYPES, maxSeconds: max, onSecond }).finished;
    const name = file.name.replace(/(\.[^.]*)?$/, blob.type === 'video/mp4' ? '.mp4' : '.webm');
    return blob.size ? new File([blob], name, { type: blob.type }) : file;
  } catch {
    return file; // too old a browser, or playback was refused: the server cuts it
  } finally {
    close();
  }
}

/** A local video, loaded as far as its length and size; none when the browser cannot read it. */
async function openVideo(file: Blob) {
  const address = URL.createObjectURL(file);
  const video = document.createElement('video');
  const close = () => {
    video.pause();
    URL.revokeObjectURL(address);
  };
  const readable = await new Promise<boolean>((resolve) => {
    video.onloadedmetadata = () => resolve(true);
    video.onerror = () => resolve(false);
    Object.assign(video, { preload: 'metadata', muted: true, playsInline: true, src: address });
  });
  if (!readable) close();
  return readable ? { video, close } : null;
}
