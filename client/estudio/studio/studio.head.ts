import { lerAjustes, marcarTema } from './settings';

/** Runs inside the page's head, before anything is drawn. */
const root = document.documentElement;
if (new URLSearchParams(location.search).get('embed') === '1') root.classList.add('embed');

const stamp = root.dataset.build || '1';

/** A background worker of an earlier build may have kept the studio: a page and a script of different builds must never meet. */
async function dropStaleCopies() {
  for (const name of await caches.keys()) {
    const cache = await caches.open(name);
    for (const path of ['/estudio/', '/studio.css', '/studio.js']) await cache.delete(path).catch(() => false);
  }
}

const addStyles = () =>
  new Promise((resolve) => {
    const link = document.createElement('link');
    Object.assign(link, { rel: 'stylesheet', href: `/studio.css?v=${stamp}`, onload: resolve, onerror: resolve });
    document.head.append(link);
  });

const isParsed = new Promise((resolve) => document.addEventListener('DOMContentLoaded', resolve, { once: true }));

window.__estudioLimpeza = 'caches' in window ? dropStaleCopies().catch(() => {}) : Promise.resolve(); // storage may be forbidden

void window.__estudioLimpeza.then(async () => {
  await Promise.all([addStyles(), isParsed]);
  lerAjustes();
  marcarTema(); // the first frame has the right colours
  document.body.hidden = false; // until here it would show without its styles
  // What is tapped while the script is on its way happens once it is there.
  let tapped: HTMLElement | null | undefined;
  const keepTap = ({ target }: Event) => (tapped = (target as Element).closest('button'));
  addEventListener('click', keepTap);
  await import(`/studio.js?v=${stamp}`).catch((error) => {
    document.body.textContent = 'Sem conexão com a Voralê. Recarregue a página.';
    throw error;
  });
  removeEventListener('click', keepTap);
  tapped?.click();
});

declare global {
  interface Window {
    /** Settles once no stale copy of the studio is left in the browser's caches. */
    __estudioLimpeza?: Promise<unknown>;
  }
}
