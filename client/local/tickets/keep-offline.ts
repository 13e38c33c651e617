/**
 * Lets the background worker keep what a page needs to open without network: `reads` from the server, and `files` that
 * nothing has asked for yet. On a first visit the worker starts after the reads, so they are made once more.
 */
export async function keepForOffline(reads: string[], files: string[], signal: AbortSignal) {
  const { serviceWorker } = navigator;
  if (!serviceWorker) return;
  const missed = serviceWorker.controller ? [] : reads;
  if (!serviceWorker.controller)
    await new Promise((resolve) => serviceWorker.addEventListener('controllerchange', resolve, { once: true, signal }));
  await Promise.allSettled([...missed, ...files].map((address) => fetch(address, { signal })));
}
