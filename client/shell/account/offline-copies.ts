import { UNSENT_FILES } from '../device/unsent-files';

const APP_FILE = /\.(css|html|js|json|png|svg|wasm|wav|webmanifest|webp|woff2)$/;

/**
 * Deletes what the service worker keeps for a start without network, all but the app's own files. It does so itself once the server
 * says that somebody else is signed in; but the server may be gone right after a sign-out.
 */
export async function eraseOfflineCopies() {
  try {
    for (const name of await caches.keys()) {
      if (name === UNSENT_FILES) continue; // they go with their account
      const cache = await caches.open(name);
      for (const request of await cache.keys()) if (!APP_FILE.test(new URL(request.url).pathname)) await cache.delete(request);
    }
  } catch {
    // a browser that forbids them has none
  }
}
