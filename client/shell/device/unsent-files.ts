/** A cache of its own, which the background worker leaves alone. A browser that is killed forgets nothing of it. */
export const UNSENT_FILES = 'vorale-envios';

/** Where the browser forbids it, files last as long as the page. */
export const openCache = () => caches.open(UNSENT_FILES).catch(() => undefined);

const FOLDER = '/envio/';
export const folderOf = (sub: string | undefined) => `${FOLDER}${sub}/`;

export async function findFiles(folder = FOLDER) {
  const cache = await openCache();
  const requests = (await cache?.keys()) ?? [];
  return { cache, requests: requests.filter(({ url }) => new URL(url).pathname.startsWith(folder)) };
}

export const hasUnsentFile = async () => (await findFiles()).requests.length > 0;

/** Erases those of one account; without one, all. */
export async function eraseFiles(sub?: string) {
  const { cache, requests } = await findFiles(sub && folderOf(sub));
  for (const request of requests) await cache?.delete(request);
}
