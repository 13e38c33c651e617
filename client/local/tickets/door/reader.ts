import { capture } from '../../../shell/device/capture';
import { ownScript } from '../../../shell/html';
import { DECODER } from './decoder';
import type { FoundCode } from './reader-worker';
import workerUrl from './reader-worker?worker';

/** The longer side of the pictures that are searched: enough for a phone's screen at arm's length. */
const SEARCHED_PX = 960;
/** Between two pictures. A faster search warms the phone and finds nothing sooner. */
const SEARCH_INTERVAL_MS = 80;

/** What the reader has to have before the network goes. */
export const READER_FILES = [workerUrl, DECODER];

interface Reader {
  signal: AbortSignal;
  /** Something else has taken the camera. */
  onTaken(): void;
  /** Called for each picture: with the code that is in it, or null. Gives how long to look away, in milliseconds. */
  onPicture(found: FoundCode | null): number;
}

/** Looks for codes in what the rear camera sees, until `signal` ends it. False where the decoder could not be loaded. */
export async function readCodes(video: HTMLVideoElement, { signal, onTaken, onPicture }: Reader) {
  const worker = new Worker(ownScript(workerUrl));
  signal.addEventListener('abort', () => {
    worker.terminate();
    video.srcObject = null;
  });
  const loaded = new Promise<boolean>((resolve) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = () => resolve(false);
  });
  const { stream } = await capture({ video: { facingMode: 'environment', width: { ideal: 1280 } } }, { signal, onTaken });
  stream.getVideoTracks()[0]?.addEventListener('ended', onTaken); // another app has it, or the phone has slept
  video.srcObject = stream;
  await video.play();
  if (!(await loaded)) return false;

  async function search() {
    if (signal.aborted) return;
    const { videoWidth: width, videoHeight: height } = video;
    const scale = Math.min(1, SEARCHED_PX / Math.max(width, height));
    const size = { resizeWidth: Math.round(width * scale), resizeHeight: Math.round(height * scale) };
    const isSeen = width > 0 && !document.hidden;
    const picture = isSeen && (await createImageBitmap(video, size).catch(() => null)); // a camera that wakes up has no picture yet
    if (picture) worker.postMessage(picture, [picture]);
    else window.setTimeout(search, 300);
  }
  worker.onmessage = ({ data: found }: MessageEvent<FoundCode | null>) => {
    if (!signal.aborted) window.setTimeout(search, onPicture(found) || SEARCH_INTERVAL_MS);
  };
  void search();
  return true;
}
