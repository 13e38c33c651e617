/** A cache of its own, which the background worker leaves alone. A browser that is killed forgets nothing of it. */
export const UNSENT_FILES = 'vorale-envios';

/** Where the browser forbids it, files last as long as the page. */
export const openCache = () => caches.open(UNSENT_FILES).catch(() => undefined);

/** Files that wait to be sent, and recordings that nobody has saved yet. */
const FOLDERS = { file: '/envio/', recording: '/gravacao/' };
export const folderOf = (sub: string | undefined, what: keyof typeof FOLDERS = 'file') => `${FOLDERS[what]}${sub}/`;

export async function findFiles(folder: string) {
  const cache = await openCache();
  const requests = (await cache?.keys()) ?? [];
  return { cache, requests: requests.filter(({ url }) => new URL(url).pathname.startsWith(folder)) };
}

export const hasUnsentFile = async () => (await findFiles(FOLDERS.file)).requests.length > 0;
export const hasUnsavedRecording = async () => (await findFiles(FOLDERS.recording)).requests.length > 0;

/** Erases those of one account; without one, all. */
export async function eraseFiles(sub?: string) {
  for (const folder of sub ? [folderOf(sub), folderOf(sub, 'recording')] : ['/']) await eraseFolder(folder);
}

/** A recording has thousands of pieces, so they go together. The first one goes before them: without it, the rest is none. */
export async function eraseFolder(folder: string) {
  const { cache, requests } = await findFiles(folder);
  const [first, ...rest] = requests;
  if (first) await cache?.delete(first);
  await Promise.all(rest.map((request) => cache?.delete(request)));
}
