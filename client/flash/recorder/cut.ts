import { cortarVideo } from '../../shell/device/video';

const PROBE_TIMEOUT_MS = 2000;
/** Further than any video goes. */
const FAR_SECONDS = 1_000_000;

/** A local video's length in seconds; 0 when it cannot be known. What a browser has recorded states none, and is wound to its end. */
export async function flashVideoDuracao(file: Blob): Promise<number> {
  const video = Object.assign(document.createElement('video'), { preload: 'metadata', muted: true, src: URL.createObjectURL(file) });
  const length = () => (Number.isFinite(video.duration) ? video.duration : 0);
  const duration = await new Promise<number>((resolve) => {
    video.onerror = () => resolve(0);
    video.ondurationchange = () => length() && resolve(length());
    video.onloadedmetadata = () => {
      if (length()) return;
      video.currentTime = FAR_SECONDS;
      window.setTimeout(() => resolve(length()), PROBE_TIMEOUT_MS);
    };
  });
  URL.revokeObjectURL(video.src);
  return duration;
}

/** The first `seconds` of a local video; null where the browser cannot cut it. */
export async function flashCortarAte(file: File, seconds: number, onProgress?: (done: number) => void): Promise<File | null> {
  const copied = await import('./copy-start').then(({ copyStart }) => copyStart(file, seconds)).catch(() => null);
  if (copied) return copied;
  const played = await cortarVideo(file, seconds, onProgress); // takes as long as it plays
  return played === file ? null : played;
}
