import { normPath, onNavigation } from '../router';
import { isOccupied } from '../sheet';
import { whenToastHidden } from '../toast';
import { tourOf, visto } from './seen';

const OPEN_DELAY_MS = 650;

let pendente = 0;

/** Shows people around an app when they come to it for the first time, unless they have begun something there. */
function aoNavegar(caminho: string) {
  window.clearTimeout(pendente);
  const app = tourOf(caminho);
  if (!app) return;
  const fits = () => tourOf(normPath(location.pathname)) === app && !visto(app) && !isOccupied() && !isComingSoon();
  pendente = window.setTimeout(async () => {
    if (!fits()) return;
    const { abrir } = await import('./card');
    await whenToastHidden(); // such as the welcome after signing up
    if (fits()) abrir(app); // the person may have gone on meanwhile
  }, OPEN_DELAY_MS);
}

/** Where a view says that its app is still to come, there is nothing to show yet. */
const isComingSoon = () => !!document.querySelector('main > :not([hidden]) > .soon');

export function startTour() {
  onNavigation(aoNavegar);
  aoNavegar(normPath(location.pathname));
}
