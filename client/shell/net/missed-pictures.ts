import { poll } from './poll';
import { probeServer } from './reachable';

const RETRY_MS = 3000;
/** A picture that fails this often while the server answers is gone. */
const MAX_RETRIES = 3;

const missed = new Set<HTMLImageElement>();
const retries = new WeakMap<HTMLImageElement, number>();

/** Loads the pictures that failed during a cut again, once the server can be reached. */
export function retryMissedPictures() {
  for (const image of document.images) noteIfMissed(image);
  for (const type of ['load', 'error']) document.addEventListener(type, ({ target }) => noteIfMissed(target), true);
  poll(retryAll, { everyMs: RETRY_MS, immediate: false });
}

/** Without a connection the service worker answers with an empty picture of one pixel, which loads without an error. */
const isMissed = (image: HTMLImageElement) =>
  image.complete && image.naturalWidth <= 1 && image.currentSrc.startsWith(`${location.origin}/media/`);

function noteIfMissed(image: EventTarget | null) {
  if (image instanceof HTMLImageElement && isMissed(image) && (retries.get(image) ?? 0) < MAX_RETRIES) missed.add(image);
}

async function retryAll() {
  if (!missed.size) return;
  await probeServer();
  for (const image of missed) if (image.isConnected && isMissed(image)) reloadPicture(image);
  missed.clear();
}

/** A document remembers each picture by its address, also the empty one, so the retry needs another address. */
function reloadPicture(image: HTMLImageElement) {
  retries.set(image, (retries.get(image) ?? 0) + 1);
  const attribute = image.srcset ? 'srcset' : 'src';
  image[attribute] = image[attribute].replace(/\/media\/\S+/g, (url) => `${url}${url.includes('?') ? '&' : '?'}again=${Date.now()}`);
}
