import { documents } from '../boot/documents';
import { urlBase64ToUint8Array } from '../push/key';
import type { DadosPush } from '../records';
import type { MensagemSw } from './messages';
import { markAnswered } from './tapped';

declare const self: ServiceWorkerGlobalScope;

/** What a notification carries for the tap on it. */
interface DadosNotificacao {
  url: string;
  chamada?: number | string;
}

/** A call's push that arrives this long after its expiry still rings. */
const RING_GRACE_MS = 2000;
const CLOCK_TIMEOUT_MS = 5000;

/** A push from the server: a call, a message or any other notification, or the end of one. */
export async function handlePush(content: PushMessageData | null) {
  const push = parsePush(content);
  if (push.close && push.tag) {
    await closeNotifications(push.tag);
    if (!push.atendida) await postToPages({ tipo: 'chamada-encerrada', chamada: push.chamada ?? '', tag: push.tag });
    return;
  }
  if (push.call && (await isOver(push))) return closeNotifications(push.tag);

  setAppBadge(push.unreadTotal);
  if (push.call) await ring(push);
  else if (push.dm || push.kind === 'dm' || push.kind === 'dm_reply') await announceMessage(push);
  else await showNotification(push, { title: 'Voralê', body: 'Nova notificação', vibrate: [90] }, { url: push.url || '/' });
}

/** Whether a call has stopped ringing. A phone's clock may be ahead, so the server's has the last word. */
async function isOver({ expiraEm = Infinity }: DadosPush) {
  const isPast = (now: number) => now > expiraEm + RING_GRACE_MS;
  if (!isPast(Date.now())) return false;
  const signal = AbortSignal.timeout(CLOCK_TIMEOUT_MS);
  const reply = await fetch('/', { method: 'HEAD', cache: 'no-store', signal }).catch(() => null);
  return isPast(Date.parse(reply?.headers.get('date') ?? '') || Date.now());
}

function parsePush(content: PushMessageData | null): DadosPush {
  try {
    return content?.json() ?? {};
  } catch {
    return { body: content?.text() };
  }
}

async function ring(push: DadosPush) {
  const { chamada = '', de = '', nome = '', url } = push;
  const picture = push.picture ?? '';
  await postToPages({ tipo: 'chamada', chamada, de, nome, picture, url }); // an open page rings at once
  const defaults = {
    title: 'Chamada de voz · Voralê',
    body: 'Nova notificação',
    vibrate: [800, 350, 800, 350, 800],
    requireInteraction: true,
    actions: [
      { action: 'aceitar', title: '📞 Atender' },
      { action: 'recusar', title: '✖ Recusar' },
    ],
  };
  await showNotification(push, defaults, { url: url || '/', chamada, de, nome, picture, call: true });
}

async function announceMessage(push: DadosPush) {
  const { convId, senderSub = '', title = '', senderName = title, body = '', url, unreadTotal } = push;
  const icon = iconOf(push);
  await postToPages({
    tipo: 'dm-chegou',
    convId: convId ?? null,
    senderSub,
    senderName,
    body,
    icon,
    url: url || '/devu-vave',
    unreadTotal,
  });
  if (convId && (await isReading(`/devu-vave/${convId}`))) return;
  const defaults = {
    title: 'Devu Vave',
    body: 'Nova mensagem no Devu Vave',
    tag: convId ? `papo-${convId}` : undefined,
    vibrate: [120, 60, 120],
    actions: [{ action: 'abrir', title: 'Responder' }],
  };
  await showNotification(push, defaults, { url: url || '/', convId, dm: true });
}

const iconOf = ({ icon }: DadosPush) => (icon && typeof icon === 'string' ? icon : '/icon-192.png');

/** Shows a notification; what the push does not say takes the defaults of its kind. */
async function showNotification(
  push: DadosPush,
  defaults: { title: string; body: string; tag?: string; vibrate: number[]; requireInteraction?: boolean; actions?: object[] },
  data: DadosNotificacao & Record<string, unknown>,
) {
  await closeNotifications(push.fecharTag);
  const options = {
    ...defaults,
    body: push.body || defaults.body,
    icon: iconOf(push),
    badge: '/icon-192.png',
    tag: push.tag || defaults.tag || 'vorale-notif',
    renotify: true,
    silent: false,
    timestamp: Number(push.ts) || Date.now(),
    data,
  };
  await self.registration.showNotification(push.title || defaults.title, options);
}

async function closeNotifications(tag?: string) {
  if (!tag) return;
  for (const notification of await self.registration.getNotifications({ tag })) notification.close();
}

/** The number on the app's icon, where there is one. */
function setAppBadge(total?: number | null) {
  if (total === undefined || total === null || !navigator.setAppBadge) return;
  const count = Number(total);
  if (count >= 0 && count < Infinity) void (count ? navigator.setAppBadge(count) : navigator.clearAppBadge()).catch(() => {});
}

const openPages = () => self.clients.matchAll({ type: 'window', includeUncontrolled: true });

async function postToPages(message: MensagemSw) {
  for (const page of await openPages()) page.postMessage(message);
}

async function isReading(path: string) {
  const pages = await openPages();
  return pages.some(
    (page) => page.focused && page.visibilityState === 'visible' && new URL(page.url).pathname.replace(/\/+$/, '') === path,
  );
}

/** Somebody tapped a notification or one of its buttons. */
export async function handleNotificationClick({ notification, action }: NotificationEvent) {
  notification.close();
  const { url = '/', chamada } = (notification.data ?? {}) as Partial<DadosNotificacao>;
  if (action === 'recusar' && chamada) {
    await post('/api/voz/sinal', { tipo: 'ligacao', acao: 'recusar', id: chamada }).catch(() => {});
    return postToPages({ tipo: 'chamada-encerrada', chamada });
  }
  const acao = action === 'aceitar' ? action : '';
  const address = acao ? `${url}${url.includes('?') ? '&' : '?'}acao=${acao}` : url;
  const page = (await openPages()).find(isMainPage);
  if (!page) {
    if (acao && chamada) await markAnswered(chamada);
    return self.clients.openWindow(address);
  }
  await page.focus().catch(() => {}); // it gets the message all the same
  page.postMessage(
    (chamada ? { tipo: 'abrir-chamada', chamada, acao, url: address } : { tipo: 'abrir-url', url: address }) satisfies MensagemSw,
  );
}

/** The staff's panel, a shop's own page or the studio in its frame would get the message and ignore it. */
function isMainPage({ url, frameType }: WindowClient) {
  const { pathname } = new URL(url);
  return frameType === 'top-level' && !documents.test(pathname);
}

const post = (path: string, body: object) =>
  fetch(path, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) });

/** The browser has replaced this device's subscription. Where this fails, the next start of a page does it. */
export async function renewSubscription(event: Event & { newSubscription?: PushSubscription | null }) {
  const subscription = event.newSubscription ?? (await subscribe());
  if (subscription) await post('/api/push/subscribe', { subscription, renews: true });
}

async function subscribe() {
  const reply = await fetch('/api/push/vapid-public-key');
  const { publicKey = '' } = reply.ok ? await reply.json() : {};
  if (!publicKey) return null;
  return self.registration.pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: urlBase64ToUint8Array(publicKey) });
}
