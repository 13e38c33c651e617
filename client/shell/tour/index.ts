import { normPath, onNavigation } from '../router';
import { isOccupied } from '../sheet';
import { state } from '../state';
import { whenToastHidden } from '../toast';
import { abrir, fechar } from './card';
import { tourOf, visto } from './seen';
import { TOURS } from './tours';

const OPEN_DELAY_MS = 650;

let sessaoPronta = false;
let pendente = 0;

/** It is known who is signed in: from now on routes start their tours, the one on screen first. */
function pronto() {
  if (sessaoPronta) return;
  sessaoPronta = true;
  const schedule = (path: string) => aoNavegar(path, !!state.user);
  onNavigation(schedule);
  schedule(normPath(location.pathname));
}

/** Shows people around an app when they come to it for the first time, unless they have begun something there. */
function aoNavegar(caminho: string, logado: boolean) {
  window.clearTimeout(pendente);
  const app = tourOf(caminho);
  if (!sessaoPronta || !app) return;
  const fits = () => tourOf(normPath(location.pathname)) === app && !visto(app) && !isOccupied();
  pendente = window.setTimeout(async () => {
    await whenToastHidden(); // such as the welcome after signing up
    if (fits()) abrir(app, logado);
  }, OPEN_DELAY_MS);
}

export const VoraleTour = { pronto, aoNavegar, abrir, fechar, tours: TOURS };
window.VoraleTour = VoraleTour;

declare global {
  interface Window {
    /** The welcome tours, from shortly after the first screen. */
    VoraleTour?: typeof VoraleTour;
  }
}
