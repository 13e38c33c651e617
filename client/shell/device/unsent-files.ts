/** A cache of its own, which the background worker leaves alone. A browser that is killed forgets nothing of it. */
export const UNSENT_FILES = 'vorale-envios';

/** Where the browser forbids it, files last as long as the page. Whoever only reads makes none. */
export async function openCache(isToWrite = true) {
  try {
    return isToWrite || (await caches.has(UNSENT_FILES)) ? await caches.open(UNSENT_FILES) : undefined;
  } catch {
    return undefined;
  }
}

/** Files that wait to be sent, and recordings: until they are saved, and the last of them for some days more. */
const FOLDERS = { file: '/envio/', recording: '/gravacao/' };
export const folderOf = (sub: string | undefined, what: keyof typeof FOLDERS = 'file') => `${FOLDERS[what]}${sub}/`;

export async function findFiles(folder: string) {
  const cache = await openCache(false);
  const requests = (await cache?.keys()) ?? [];
  return { cache, requests: requests.filter(({ url }) => new URL(url).pathname.startsWith(folder)) };
}

export const hasUnsentFile = async () => (await findFiles(FOLDERS.file)).requests.length > 0;
/** Whether an account has one, or anybody. */
export const hasUnsavedRecording = async (sub?: string) => (await findRecordings(sub)).some(({ savedAt }) => savedAt === Infinity);

/** Lies among a recording's pieces once it was downloaded, with the moment behind it. */
const SAVED_MARK = 'baixada';

/** The recordings on this device, the oldest first: those of one account, or all. */
export async function findRecordings(sub?: string) {
  const { requests } = await findFiles(sub ? folderOf(sub, 'recording') : FOLDERS.recording);
  const addresses = requests.map(({ url }) => new URL(url).pathname);
  const folders = new Set(addresses.map((address) => address.slice(0, address.lastIndexOf('/') + 1)));
  return Array.from(folders, (folder) => {
    const mark = addresses.find((address) => address.startsWith(folder + SAVED_MARK));
    // Without its first piece it is the rest of one that was being erased when the page closed.
    const unmarked = addresses.includes(`${folder}0`) ? Infinity : 0;
    return {
      folder,
      startedAt: Number(folder.split('/').at(-2)),
      /** Infinity while it was not. */
      savedAt: mark ? Number(mark.slice(folder.length + SAVED_MARK.length)) : unmarked,
    };
  }).sort((a, b) => a.startedAt - b.startedAt);
}

/** No browser says whether a download has succeeded, so the last one stays on the device for some days. */
export async function markSaved(folder: string) {
  await eraseSavedRecordings();
  const cache = await openCache();
  if (!(await cache?.match(`${folder}0`))) return; // its account has left the device
  await cache?.put(folder + SAVED_MARK + Date.now(), new Response()).catch(() => eraseFolder(folder)); // a full disk
}

/** Erases the recordings that were downloaded, or those of them that were before a certain moment. */
export async function eraseSavedRecordings(before = Infinity) {
  const saved = (await findRecordings()).filter(({ savedAt }) => savedAt < before);
  for (const { folder } of saved) await eraseFolder(folder);
  return saved.length > 0;
}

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
