import { fmtTime } from '../../../common/dates';
import { NOTICES, type NotificationItem, noticeAddress } from '../../../common/notices';
import { $ } from '../../shell/dom/query';
import { element, html, put } from '../../shell/html';
import { api } from '../../shell/request';
import { appearsOnline } from '../../shell/session';
import { showSheet } from '../../shell/sheet';
import { icon } from '../../shell/ui/icon';
import { avisoVisivel, carregarAvisos, onAvisos } from './choices';
import './bell.css';

const panel = element<HTMLDialogElement>(html`
  <dialog class="sheet" id="notif-panel" closedby="any" aria-label="Notificações">
    <form class="sheet-head" method="dialog">
      <h2>Notificações</h2>
      <button type="button" class="btn quiet small" id="notif-read-all">Marcar como lidas</button>
      <button class="icon-btn" aria-label="Fechar" autofocus>${icon('x')}</button>
    </form>
    <div id="notif-list"><p class="loading">Carregando…</p></div>
    <div id="notif-avisos"></div>
  </dialog>`);
document.body.append(panel);
const list = $('#notif-list', panel) as HTMLElement;

/** How often the bell asks for what is new, in milliseconds; not while nobody looks. */
const POLL = 20_000;

const pollWhenSeen = () => !document.hidden && void pollNotifications();
window.setInterval(pollWhenSeen, POLL);
document.addEventListener('visibilitychange', pollWhenSeen);
onAvisos(() => draw());

$('#notif-read-all', panel)?.addEventListener('click', async () => {
  await markRead();
  await refresh();
});

list.addEventListener('click', ({ target }) => {
  if ((target as Element).closest('[data-again]')) void readList();
});

/** Opens the panel, and counts as read what it shows. */
export async function abrirNotificacoes() {
  showSheet(panel);
  draw(); // what is known already
  await readList();
}

async function readList() {
  if (!(await refresh())) {
    if (!items) put(list, failure);
    return; // what could not be shown stays unread
  }
  if (await markRead()) window.setTimeout(refresh, 300);
}

const markRead = () => api('/api/notifications/read', { method: 'POST', body: '{}', key: crypto.randomUUID() }).catch(() => null);

/** Asks what is new, for the bell; not for whoever chose to appear offline. */
export async function pollNotifications() {
  if (appearsOnline()) await refresh();
}

let items: NotificationItem[] | undefined;
let asked = 0;
let answered = 0;

/** Asks for the notices and draws them; false where they could not be had. */
async function refresh() {
  const mine = ++asked;
  await carregarAvisos();
  const reply = await api<{ notifications?: NotificationItem[] }>('/api/notifications').catch(() => null);
  if (!reply?.notifications) return false;
  if (mine < answered) return true; // a later question was faster
  answered = mine;
  items = reply.notifications;
  draw();
  return true;
}

function draw() {
  if (!items) return;
  const wanted = items.filter(({ kind }) => avisoVisivel(kind));
  const unread = wanted.filter(({ read_at }) => !read_at).length;
  const [bell, badge] = [$('#btn-notifs'), $('#notif-badge')];
  if (bell) bell.ariaLabel = unread ? `Notificações, ${unread} não ${unread === 1 ? 'lida' : 'lidas'}` : 'Notificações';
  if (badge) {
    badge.hidden = !unread;
    badge.textContent = unread > 99 ? '99+' : String(unread);
  }
  if (panel.open) renderNotifications(wanted);
}

let drawn = '';

/** Draws notices into the panel, in their order. */
export function renderNotifications(notices: NotificationItem[]) {
  const content = notices.length ? html`${notices.map(noticeRow)}` : html`<p class="loading">Nada por aqui ainda.</p>`;
  if (content.text === drawn) return; // it comes every few seconds
  drawn = content.text;
  const focused = [...list.children].indexOf(document.activeElement as Element);
  put(list, content);
  (list.children[focused] as HTMLElement | undefined)?.focus();
}

const failure = html`
  <div class="empty"><p>Suas notificações não chegaram agora.</p><button class="btn quiet" data-again>Tentar de novo</button></div>`;

function noticeRow(notice: NotificationItem) {
  const { kind, read_at, actor_name, actor_picture, same_city, text, created_at } = notice;
  const { emoji, phrase } = Object.hasOwn(NOTICES, kind) ? NOTICES[kind] : { emoji: '🔔', phrase: kind };
  const address = noticeAddress(notice);
  const content = html`
    <span class="avatar">${actor_picture ? html`<img src="${actor_picture}" alt="" width="34" height="34" loading="lazy">` : html`<span aria-hidden="true">${emoji}</span>`}</span>
    <span class="grow">
      <span>${!read_at && html`<span class="only-read">Nova: </span>`}<b><bdi>${actor_name}</bdi></b> ${phrase}${same_city && html` <span class="tag">📍 da sua cidade</span>`}</span>
      ${text && html`<span class="meta said">“<bdi>${text}</bdi>”</span>`}
      <span class="meta">${fmtTime(created_at)}</span>
    </span>`;
  const look = read_at ? 'row' : 'row unread';
  return address ? html`<a class="${look}" href="${address}">${content}</a>` : html`<div class="${look}">${content}</div>`;
}
