import { avisoRapido } from '../toast';
import { hasOffer } from './offer';

export { pwaMontarInstalar } from './row';

const NOTICE_DELAY_MS = 4000;

let pwaAvisoTimer = 0;

/** Invites people to install the app, a few seconds later and if it still makes sense then. */
function pwaAvisoAgendar() {
  window.clearTimeout(pwaAvisoTimer);
  pwaAvisoTimer = window.setTimeout(async () => (await import('./notice')).pwaAvisoMostrar(), NOTICE_DELAY_MS);
}

/** Makes use of the browser's offer to install the app. Somebody who came by the installer's code finds it open. */
export async function startInstall() {
  window.pwaAvisoAgendar = pwaAvisoAgendar;
  addEventListener('beforeinstallprompt', pwaAvisoAgendar);
  addEventListener('appinstalled', () => avisoRapido('Voralê instalado! Procure o ícone na tela inicial do celular.', 5000));
  if (hasOffer()) pwaAvisoAgendar();
  if (new URLSearchParams(location.search).get('baixar') === 'app' && !window.__VORALE_NATIVE__)
    (await import('./installer')).abrirModalBaixarApp();
}
