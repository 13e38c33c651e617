import { normPath, onNavigation } from '../router';
import { isOccupied } from '../sheet';
import { tourOf, visto } from './seen';

let pendente = 0;

/** Shows people around an app when they come to it for the first time, unless they have begun something there. */
function aoNavegar(caminho: string) {
  window.clearTimeout(pendente);
  const app = tourOf(caminho);
  if (!app) return;
  const fits = () => tourOf(normPath(location.pathname)) === app && !visto(app) && !isOccupied() && !isToCome();
  pendente = window.setTimeout(async () => {
    if (!fits()) return;
    const { abrir } = await import('./card');
    if (fits()) abrir(app); // on a slow line people have gone on meanwhile
  }, 650);
}

/** Where a view says that its app is still to come, there is nothing to show yet. */
const isToCome = () => !!document.querySelector('main > :not([hidden]) > .soon');

export function startTour() {
  onNavigation(aoNavegar);
  aoNavegar(normPath(location.pathname));
}
