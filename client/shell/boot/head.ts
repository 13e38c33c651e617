import type { InstallOffer } from '../install/offer';
import { readReply } from '../net/reply';
import { preloadPaths } from './preload';

/**
 * Runs inside the page's head, before anything else has arrived: the first frame has the right theme, and the server is
 * already working on what the first screen shows.
 */
// First of all, because everything else in here can be done while the server works.
window.preloaded = {};
for (const path of preloadPaths(location.pathname)) {
  window.preloaded[path] = readReply(fetch(path));
  window.preloaded[path].catch(() => {}); // whoever uses the answer hears of the failure
}

let chosen: string | null = null;
try {
  chosen = localStorage.getItem('vorale-theme');
  if (localStorage.getItem('vorale.fontes')) useFonts();
  if (localStorage.getItem('vorale_trending_mob_recolhido')) document.documentElement.dataset.trendsClosed = '';
  if (localStorage.getItem('vorale_praca_hub_recolhido') === '1') document.documentElement.dataset.hubClosed = '';
  // What guests see above the feed would push it down later; whoever was signed in here last is probably none.
  if (!localStorage.getItem('vorale.membro')) document.documentElement.dataset.guest = '';
} catch {
  // Where somebody forbids cookies, asking for what is stored is an error. The page gets on without.
  const value = { getItem: () => null, setItem() {}, removeItem() {} };
  for (const name of ['localStorage', 'sessionStorage']) Object.defineProperty(window, name, { value });
}
document.documentElement.dataset.theme = chosen ?? (matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light');

// A browser offers once to install the app, perhaps before anything is there that could take the offer.
addEventListener('beforeinstallprompt', (event) => {
  event.preventDefault();
  window.__pwaInstallPrompt = event as InstallOffer;
});

/** Without its scripts the page can do nothing, and says so. */
addEventListener(
  'error',
  ({ target }) => {
    const page = document.querySelector('main');
    if (!page || !(target instanceof HTMLScriptElement)) return;
    page.className = 'loading';
    page.textContent = 'Sem conexão com a Voralê. Recarregue a página.';
  },
  true,
);

/** The typefaces are kept from an earlier visit: asked for now, they are there when the first line is set. */
function useFonts() {
  document.documentElement.dataset.fonts = '';
  for (const name of ['pjs', 'fraunces']) {
    const link = document.createElement('link');
    Object.assign(link, { rel: 'preload', as: 'font', crossOrigin: '', href: `/fonts/${name}-latin.woff2` });
    document.head.append(link);
  }
}
