import { pwaEhIOS, pwaRodandoComoApp } from '../device/platform';
import { $ } from '../dom/query';
import { api } from '../request';
import { state } from '../state';
import { urlBase64ToUint8Array } from './key';

/** "1" once the browser has asked on this device and somebody answered. */
const AVISO_PEDIDO_KEY = 'vorale.avisos.pedido';
const PR_PUSH_BANNER_DISMISS_KEY = 'vorale.pr.push.banner.off';
/** "1" where this account has turned notices off on this device: they stay off until it turns them on again. */
const offKey = () => `vorale.avisos.desligados.${state.user?.sub}`;

const listeners: (() => unknown)[] = [];

/** Called after every change of this device's notices: whoever shows a switch for them draws it anew. */
export const onPushChange = (listener: () => unknown) => listeners.push(listener);

async function repaint() {
  atualizarBotaoPush();
  await Promise.all(listeners.map((listener) => listener()));
}

export const avisosDisponiveis = () => 'serviceWorker' in navigator && 'PushManager' in window && 'Notification' in window;

/** An iPhone gets notices only in the installed app. */
const needsInstall = () => pwaEhIOS() && !pwaRodandoComoApp();

/** The worker that shows the notices. It may never come, for instance where the browser keeps no data. */
async function activeWorker() {
  const late = new Promise<never>((_, reject) => window.setTimeout(() => reject(new Error('No background worker.')), 10_000));
  return Promise.race([navigator.serviceWorker.ready, late]);
}

/** What this browser is known by where notices come from; null while it takes none. */
export const subscriptionHere = async () => (await activeWorker()).pushManager.getSubscription();

const askKey = async () => (await api<{ publicKey?: string }>('/api/push/vapid-public-key'))?.publicKey;

const subscribe = async (key: Uint8Array<ArrayBuffer>) =>
  (await activeWorker()).pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: key });

const report = (subscription: PushSubscription) =>
  api<{ ok?: boolean }>('/api/push/subscribe', { method: 'POST', body: JSON.stringify({ subscription }) });

/** Turns notices on for this device, because somebody asked for it. */
export async function enablePush(): Promise<boolean> {
  const text = await turnOn();
  await repaint();
  // Why it did not work is worth more than that notices are off.
  if (text !== ON) for (const line of ['#cfg-push-status', '#aviso-push-status']) $(line)?.replaceChildren(text);
  return text === ON;
}

const ON = 'Ativadas';

/** Gives what the person reads about it. */
async function turnOn() {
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
    localStorage.removeItem(offKey());
    const publicKey = await askKey();
    if (!publicKey) return 'Push nao configurado no servidor.';
    await report((await subscriptionHere()) ?? (await subscribe(urlBase64ToUint8Array(publicKey))));
    return ON;
  } catch (error) {
    console.warn('[vorale]', error);
    return 'Permissao negada ou erro.';
  }
}

/** Turns notices off for this account on this device. */
export async function disablePush() {
  localStorage.setItem(offKey(), '1');
  const subscription = await subscriptionHere();
  if (subscription) {
    await api('/api/push/unsubscribe', { method: 'POST', body: JSON.stringify({ endpoint: subscription.endpoint }) }).catch(() => {});
    await subscription.unsubscribe().catch(() => {});
  }
  told = '';
  await repaint();
}

/** The account and subscription that the server knows from this page. */
let told = '';

/** Keeps notices coming that were allowed before: after a change of account, of the server's key or of the browser's mind. */
export async function garantirPush() {
  if (!state.user || !avisosDisponiveis() || Notification.permission !== 'granted' || localStorage.getItem(offKey())) return;
  try {
    const publicKey = await askKey();
    if (!publicKey) return;
    const key = urlBase64ToUint8Array(publicKey);
    let subscription = await subscriptionHere();
    if (subscription && String(new Uint8Array(subscription.options.applicationServerKey ?? [])) !== String(key)) {
      await subscription.unsubscribe().catch(() => {});
      subscription = null;
    }
    subscription ??= await subscribe(key);
    const pair = `${state.user.sub}|${subscription.endpoint}`;
    if (pair === told) return;
    if ((await report(subscription))?.ok) told = pair;
    atualizarBotaoPush();
  } catch {
    // The next start tries again.
  }
}

const avisosJaPedidos = () => localStorage.getItem(AVISO_PEDIDO_KEY) === '1';

const mayAsk = () => !!state.user && avisosDisponiveis() && Notification.permission === 'default' && !avisosJaPedidos();

let asking = false;

/** Asks for permission at a moment that explains it, such as a first call; once for each device. */
export async function pedirAvisosNoMomento(): Promise<boolean> {
  if (state.user && needsInstall()) window.pwaAvisoAgendar?.();
  if (asking || !mayAsk()) return false;
  asking = true;
  try {
    const answer = await Notification.requestPermission();
    if (answer === 'default') return false; // some browsers ask only at a tap: the next one may
    localStorage.setItem(AVISO_PEDIDO_KEY, '1');
    if (answer !== 'granted') return false;
    await garantirPush();
    atualizarBotaoPush();
    return true;
  } catch {
    return false;
  } finally {
    asking = false;
  }
}

/** A conversation has opened: asks now, or at the first tap or key in it. */
export function armarAvisosNaConversa() {
  const view = $('#view-conversa');
  void pedirAvisosNoMomento();
  if (!view || !mayAsk() || view.dataset.avisos) return;
  view.dataset.avisos = 'armado';
  const once = new AbortController();
  const ask = () => {
    once.abort();
    void pedirAvisosNoMomento();
  };
  for (const gesture of ['pointerdown', 'keydown']) view.addEventListener(gesture, ask, { capture: true, signal: once.signal });
}

/** The bells of the conversations, and the banner above their list. */
export function atualizarBotaoPush() {
  const bell = $('#pr-push-btn');
  if (bell) bell.hidden = !(avisosDisponiveis() && state.user && Notification.permission === 'default');
  void atualizarBannerPushPapo();
}

export async function atualizarBannerPushPapo() {
  const bell = $('#pr-list-push-btn');
  const banner = $('#pr-push-banner');
  if (!bell && !banner) return;
  const possible = avisosDisponiveis() || needsInstall();
  const granted = avisosDisponiveis() && Notification.permission === 'granted';
  const subscribed = granted && !!(await subscriptionHere().catch(() => null));
  if (bell) {
    bell.hidden = !state.user || !possible;
    bell.ariaPressed = String(subscribed);
    bell.title = subscribed
      ? 'Avisos e ligações ativos mesmo com o app fechado (clique para testar)'
      : 'Ativar avisos e ligações com o app fechado';
  }
  if (!banner) return;
  banner.hidden = !state.user || subscribed || !possible || sessionStorage.getItem(PR_PUSH_BANNER_DISMISS_KEY) === '1';
  if (banner.hidden) return;
  const [title, text, button] = bannerTexts();
  $('#pr-push-banner-title')?.replaceChildren(title);
  $('#pr-push-banner-sub')?.replaceChildren(text);
  const action = $('#pr-push-banner-btn');
  if (action) action.hidden = !button;
  action?.replaceChildren(button);
}

function bannerTexts(): [title: string, text: string, button: string] {
  if (needsInstall()) {
    return [
      'Receba ligações e mensagens com o app fechado',
      'No iPhone, toque em Compartilhar e escolha "Adicionar à Tela de Início" para ativar avisos.',
      'Como instalar',
    ];
  }
  if (Notification.permission === 'denied') {
    return [
      'Avisos bloqueados neste navegador',
      'Libere Notificações no cadeado da barra de endereço para receber ligações de voz e mensagens com o Voralê fechado.',
      '',
    ];
  }
  return [
    'Receba ligações e mensagens com o Voralê fechado',
    'Igual WhatsApp e Telegram: toque no celular na hora em que te chamarem no Devu Vave.',
    'Ativar agora',
  ];
}
