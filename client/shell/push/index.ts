import { pwaEhIOS, pwaRodandoComoApp } from '../device/platform';
import { deviceStorage } from '../device/storage';
import { get, post } from '../request';
import { state } from '../state';
import { urlBase64ToUint8Array } from './key';

/** "1" once the browser has asked on this device and somebody answered. */
const AVISO_PEDIDO_KEY = 'vorale.avisos.pedido';
/**
 * "1" where this account has turned push off on this device: it stays off until the account turns it on again, also after
 * signing out. So the key must not tell whose it is: many accounts share a number.
 */
const disabledKey = () =>
  `vorale.avisos.desligados.${[...(state.user?.sub ?? '')].reduce((sum, sign) => (sum * 31 + sign.charCodeAt(0)) % 9973, 0)}`;
const WORKER_TIMEOUT_MS = 10_000;

const changeListeners: (() => unknown)[] = [];
const failureListeners: ((text: string) => unknown)[] = [];

/** Called after every change of this device's subscription or permission, for whoever shows a switch for them. */
export const onPushChange = (listener: () => unknown) => changeListeners.push(listener);

/** Called with the reason, in the person's words, after `enablePush` has failed and the change listeners have run. */
export const onPushFailure = (listener: (text: string) => unknown) => failureListeners.push(listener);

const emitPushChange = () => Promise.all(changeListeners.map((listener) => listener()));

export const avisosDisponiveis = () => 'serviceWorker' in navigator && 'PushManager' in window && 'Notification' in window;

/** An iPhone gets push only in the installed app. */
export const needsInstall = () => pwaEhIOS() && !pwaRodandoComoApp();

/** The active service worker. It may never come, for instance where the browser stores no data. */
async function activeWorker() {
  const timeout = new Promise<never>((_, reject) => window.setTimeout(() => reject(new Error('No service worker.')), WORKER_TIMEOUT_MS));
  return Promise.race([navigator.serviceWorker.ready, timeout]);
}

/** This browser's push subscription, or null. */
export const subscriptionHere = async () => (await activeWorker()).pushManager.getSubscription();

const fetchPublicKey = async () => (await get<{ publicKey?: string }>('/api/push/vapid-public-key')).publicKey;

const subscribe = async (key: Uint8Array<ArrayBuffer>) =>
  (await activeWorker()).pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: key });

const registerSubscription = (subscription: PushSubscription) => post('/api/push/subscribe', { subscription });

/** Turns push on for this device, because somebody asked for it. */
export async function enablePush(): Promise<boolean> {
  const failure = await tryToEnable();
  await emitPushChange();
  if (failure) for (const listener of failureListeners) listener(failure);
  return !failure;
}

/** Resolves with the reason where it failed. */
async function tryToEnable(): Promise<string | undefined> {
  if (needsInstall()) {
    window.pwaAvisoAgendar?.();
    return 'No iPhone os avisos so comecam depois de instalar.';
  }
  if (!avisosDisponiveis()) return 'Seu navegador nao suporta push.';
  if (Notification.permission === 'denied') return 'O navegador bloqueou os avisos. Libere nas permissoes do site.';
  if (Notification.permission === 'default') {
    const answer = await Notification.requestPermission().catch(() => 'denied');
    if (answer !== 'granted') return 'Permissao de avisos nao liberada.';
  }
  try {
    deviceStorage.remove(disabledKey());
    const publicKey = await fetchPublicKey();
    if (!publicKey) return 'Push nao configurado no servidor.';
    await registerSubscription((await subscriptionHere()) ?? (await subscribe(urlBase64ToUint8Array(publicKey))));
  } catch (error) {
    console.warn('[vorale]', error);
    return 'Permissao negada ou erro.';
  }
}

/** Turns push off for this account on this device. */
export async function disablePush() {
  deviceStorage.set(disabledKey(), '1');
  const subscription = await subscriptionHere();
  if (subscription) {
    // Either step is enough: the push service refuses a dropped subscription, and the server then forgets it.
    await post('/api/push/unsubscribe', { endpoint: subscription.endpoint }).catch(() => {});
    await subscription.unsubscribe().catch(() => {});
  }
  registered = '';
  await emitPushChange();
}

/** The account and endpoint that this page has registered with the server. */
let registered = '';

/** Renews a subscription that was allowed before: after a change of account or of the server's key, or when the browser dropped it. */
export async function garantirPush() {
  if (!state.user || !avisosDisponiveis() || Notification.permission !== 'granted' || deviceStorage.get(disabledKey())) return;
  try {
    const publicKey = await fetchPublicKey();
    if (!publicKey) return;
    const key = urlBase64ToUint8Array(publicKey);
    let subscription = await subscriptionHere();
    if (subscription && String(new Uint8Array(subscription.options.applicationServerKey ?? [])) !== String(key)) {
      await subscription.unsubscribe();
      subscription = null;
    }
    subscription ??= await subscribe(key);
    const pair = `${state.user.sub}|${subscription.endpoint}`;
    if (pair === registered) return;
    await registerSubscription(subscription);
    registered = pair;
    await emitPushChange();
  } catch {
    // The next start tries again.
  }
}

const avisosJaPedidos = () => deviceStorage.get(AVISO_PEDIDO_KEY) === '1';

export const mayAskForPush = () => !!state.user && avisosDisponiveis() && Notification.permission === 'default' && !avisosJaPedidos();

let asking = false;

/** Asks for permission at a moment that explains it, such as a first call; once for each device. */
export async function pedirAvisosNoMomento(): Promise<boolean> {
  if (state.user && needsInstall()) window.pwaAvisoAgendar?.();
  if (asking || !mayAskForPush()) return false;
  asking = true;
  try {
    const answer = await Notification.requestPermission();
    if (answer === 'default') return false; // some browsers ask only at a tap: the next one may
    deviceStorage.set(AVISO_PEDIDO_KEY, '1');
    if (answer !== 'granted') return false;
    await garantirPush();
    await emitPushChange();
    return true;
  } catch {
    return false;
  } finally {
    asking = false;
  }
}
