import { pwaRodandoComoApp } from '../device/platform';

/** A browser offers to install the app; it can be asked to do so once. */
export interface InstallOffer extends Event {
  prompt(): Promise<unknown>;
  userChoice: Promise<{ outcome: 'accepted' | 'dismissed' }>;
}

let pwaInstalado = false;
const listeners: (() => unknown)[] = [];

/** Called whenever the app was installed, or could be installed by a tap and now can't, or the reverse. */
export const onInstallChange = (listener: () => unknown) => listeners.push(listener);

function emitInstallChange() {
  for (const listener of listeners) listener();
}

export const isInstalled = () => pwaInstalado || pwaRodandoComoApp();
export const hasOffer = () => !!window.__pwaInstallPrompt;

// The page's head has stored the offer by now.
addEventListener('beforeinstallprompt', emitInstallChange);
addEventListener('appinstalled', () => {
  pwaInstalado = true;
  window.__pwaInstallPrompt = undefined;
  emitInstallChange();
});

/** Shows the browser's own question, where there is one: `disparado` says so, `aceito` what the person answered. */
export async function pwaInstalar(button: HTMLButtonElement) {
  const offer = window.__pwaInstallPrompt;
  if (!offer) return { disparado: false, aceito: false };
  window.__pwaInstallPrompt = undefined;
  button.disabled = true;
  const answer = offer.prompt().then(() => offer.userChoice);
  const aceito = await answer.then(({ outcome }) => outcome === 'accepted').catch(() => false);
  button.disabled = false;
  pwaInstalado ||= aceito;
  emitInstallChange();
  return { disparado: true, aceito };
}
