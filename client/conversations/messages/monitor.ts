import { element, html, put } from '../../shell/html';
import { onSession } from '../../shell/session';
import { state } from '../../shell/state';
import { firstLetter } from '../../shell/ui/avatar';
import { icon } from '../../shell/ui/icon';
import type { MensagemSw } from '../../shell/worker/messages';
import { carregarChamadasPendentes, esquecerChamadasPendentes, prCarregarChamadas } from '../calls';
import { playMessageDing } from './ding';
import type { Conversation } from './records';
import { dm } from './state';
import { onConversations, pollDmBadge, showUnread } from './summary';
import './monitor.css';

/** How often a page that somebody sees asks for new messages, in milliseconds; each third time also for missed calls. */
const POLL = 5000;
let timer = 0;
let ticks = 0;

/** What waited in each conversation when the page last heard of it; nothing before the first answer, which makes no sound. */
let known: Map<number, Pick<Conversation, 'unread' | 'last_at'>> | undefined;

/** Keeps the person aware of messages and calls, wherever in the app they are. */
export function iniciarMonitorPapo() {
  if (!state.user || timer) return;
  ticks = 0;
  timer = window.setInterval(tick, POLL);
  void pollDmBadge(true);
  void carregarChamadasPendentes();
}

export function pararMonitorPapo() {
  window.clearInterval(timer);
  timer = 0;
  known = undefined;
  esquecerChamadasPendentes();
}

onSession((user) => (user ? iniciarMonitorPapo() : pararMonitorPapo()));

function tick() {
  if (!state.user) return pararMonitorPapo();
  if (document.hidden) return;
  void pollDmBadge();
  if (++ticks % 3 === 0) void carregarChamadasPendentes();
}

const openConversation = () => (state.view === 'conversa' ? dm.convId : null);

document.addEventListener('visibilitychange', async () => {
  if (document.hidden || !state.user) return;
  void pollDmBadge();
  void carregarChamadasPendentes();
  if (!openConversation()) return;
  void prCarregarChamadas(openConversation());
  await (await import('.')).pollDmMessages();
});

addEventListener('vorale:chamada-fim', () => {
  if (!state.user) return;
  if (openConversation()) void prCarregarChamadas(openConversation());
  window.setTimeout(carregarChamadasPendentes, 450); // the server has written it down by then
});

onConversations(({ conversations }, silent) => {
  if (!silent && document.hidden) return; // told when the person is back
  const grown = !silent && known && conversations.find(hasGrown);
  known = new Map(conversations.map(({ id, unread, last_at }) => [id, { unread, last_at }]));
  if (!grown) return;
  const { id, peer_name, peer_picture, last_kind, last_body } = grown;
  playMessageDing();
  mostrarBannerDm({ convId: id, senderName: peer_name || 'Devu Vave', body: MEDIA[last_kind] ?? last_body, icon: peer_picture });
});

const MEDIA: Partial<Record<string, string>> = { audio: '🎤 Mensagem de voz', image: '📷 Foto', file: '📄 Documento' };

function hasGrown({ id, unread, last_at, last_sender }: Conversation) {
  const before = known?.get(id);
  if (id === openConversation() || last_sender === state.user?.sub) return false;
  return unread > 0 && (unread > (before?.unread ?? 0) || last_at > (before?.last_at ?? 0));
}

/** A notice has reached this device: the page need not wait for its next question. */
export async function tratarDmChegouDoSw(message: MensagemSw) {
  if (message.tipo !== 'dm-chegou') return;
  const { unreadTotal, convId } = message;
  if (unreadTotal !== undefined) showUnread(unreadTotal);
  if (convId && Number(convId) === openConversation()) return (await import('.')).pollDmMessages();
  // The page may have asked by itself while the notice was on its way.
  const told = [...(known?.values() ?? [])].reduce((total, { unread }) => total + unread, 0);
  const isNews = unreadTotal === undefined || told < unreadTotal;
  if (state.view === 'mensagens') void import('.').then(({ loadConversas }) => loadConversas());
  else void pollDmBadge(true);
  if (document.hidden || !isNews) return;
  playMessageDing();
  mostrarBannerDm(message);
}

window.tratarDmChegouDoSw = tratarDmChegouDoSw;

interface Arrived {
  convId: number | null;
  senderName: string;
  body: string;
  icon: string | null;
  url?: string;
}

const BANNER = 6500;
let banner: HTMLElement | undefined;
let timeout = 0;
const hide = () => banner?.setAttribute('hidden', '');

function makeBanner() {
  const made = element(html`<aside id="pr-live-banner" class="card" role="status"></aside>`);
  document.body.append(made);
  made.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('a, button')) hide();
  });
  return made;
}

/** Shows for a few seconds who has written, and leads there. */
export function mostrarBannerDm({ convId, senderName, body, icon: picture, url }: Arrived) {
  if (!senderName && !body) return;
  banner ??= makeBanner();
  const face = picture && picture !== '/icon-192.png';
  put(
    banner,
    html`
      <a class="row" href="${url || (convId ? `/devu-vave/${convId}` : '/devu-vave')}">
        <span class="avatar">${face ? html`<img src="${picture}" alt="" width="44" height="44">` : firstLetter(senderName || 'P')}</span>
        <span class="grow">
          <span class="who"><b class="cut"><bdi>${senderName || 'Devu Vave'}</bdi></b><span class="meta">Devu Vave · agora</span></span>
          <span class="meta cut"><bdi>${[...(body || 'Nova mensagem')].slice(0, 110).join('')}</bdi></span>
        </span>
      </a>
      <button class="icon-btn" aria-label="Fechar aviso">${icon('x')}</button>`,
  );
  banner.hidden = false;
  window.clearTimeout(timeout);
  timeout = window.setTimeout(hide, BANNER);
}

declare global {
  interface Window {
    /** A push says that somebody wrote. */
    tratarDmChegouDoSw?: typeof tratarDmChegouDoSw;
  }
}
