import { deviceStorage } from '../device/storage';
import type { InstallOffer } from '../install/offer';
import { readReply } from '../net/reply';
import { fetchPreload, preloadPaths } from './preload';

/**
 * Runs inside the page's head, before anything else has arrived: the first frame has the right theme, and the server is
 * already working on what the first screen shows.
 */
// First of all, because everything else in here can be done while the server works.
window.preloaded = {};
for (const path of preloadPaths(location.pathname)) {
  window.preloaded[path] = readReply(fetchPreload(path));
  window.preloaded[path].catch(() => {}); // whoever uses the reply handles the failure
}

const root = document.documentElement;
root.dataset.theme = deviceStorage.get('vorale-theme') ?? (matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light');
if (deviceStorage.get('vorale.fontes')) useFonts();
if (deviceStorage.get('vorale_trending_mob_recolhido')) root.dataset.trendsClosed = '';
if (deviceStorage.get('vorale_praca_hub_recolhido') === '1') root.dataset.hubClosed = '';
// What guests see above the feed would push it down later; where somebody was signed in last, a guest is unlikely.
if (!deviceStorage.get('vorale.membro')) root.dataset.guest = '';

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
    document.body.className = 'app'; // a view's mode may hide all this
    page.className = 'loading';
    page.textContent = 'Sem conexão com a Voralê. Recarregue a página.';
  },
  true,
);

/** The typefaces are cached from an earlier visit: requested now, they are there when the first line is set. */
function useFonts() {
  root.dataset.fonts = '';
  for (const name of ['pjs', 'fraunces']) {
    const link = document.createElement('link');
    Object.assign(link, { rel: 'preload', as: 'font', crossOrigin: '', href: `/fonts/${name}-latin.woff2` });
    document.head.append(link);
  }
}
