import { element, html } from '../../../shell/html';
import { api, RequestFailure } from '../../../shell/request';
import { state } from '../../../shell/state';
import { openLog } from '../../chat/log';
import { openOutbox } from '../../chat/outbox';
import { prToast } from '../../format';
import { playMessageDing } from '../ding';
import { removeUploads } from '../media/uploads';
import type { DmMessages } from '../records';
import { dm, isLate } from '../state';
import { pollDmBadge } from '../summary';
import { prMarcarDias, renderPrBubble, tick } from './bubbles';
import { field, prAtualizarEnviar, prefill } from './field';
import { drawStatus, loadPeer } from './peer';
import { part } from './view';

const box = part('dm-messages');

/** Whoever is this near to the end, in pixels, reads what is new; all others stay where they are. */
export const log = openLog(box, 140);

export const outbox = openOutbox({
  kind: 'dm',
  field,
  box: part('pr-outbox'),
  post: (conversation, { body, reply }, options) => postMessage(conversation, { body, kind: 'text', replyTo: reply?.id ?? 0 }, options),
  sent: () => pollDmMessages(),
  explain: () => prToast('Não deu para enviar agora.'),
});

export const postMessage = (conversation: number, message: object, options: { key: string; signal?: AbortSignal }) =>
  api<{ id?: number }>(`/api/conversations/${conversation}/messages`, { method: 'POST', body: JSON.stringify(message), ...options });

const line = (text: string) => html`<p class="loading">${text}</p>`;

const nothingYet = html`
  <div class="empty"><span aria-hidden="true">👋</span><h2>Sem mensagens ainda</h2><p class="meta">Mande um oi. Voz, foto e documento abrem só uma vez.</p></div>`;

/** An answer that takes longer than this, in milliseconds, will not come: it must not keep the others from being asked for. */
const PATIENCE = 8000;

export function clearTalk() {
  dm.lastMsgId = 0;
  log.begin(line('Abrindo a conversa…'));
}

/** Asks for what is new in the conversation on screen, and draws it. */
export async function pollDmMessages() {
  const { convId, opened } = dm;
  if (!convId || state.view !== 'conversa') return; // one that is not on screen stays unread
  const query = new URLSearchParams();
  if (dm.lastMsgId) query.set('after', String(dm.lastMsgId));
  if (document.hidden) query.set('hidden', '1'); // nobody reads it now
  const signal = AbortSignal.timeout(PATIENCE);
  const reply = await api<Partial<DmMessages>>(`/api/conversations/${convId}/messages?${query}`, { signal }).catch(
    (error: unknown) => error,
  );
  if (isLate(opened)) return;
  if (!(reply instanceof Error) && reply) return draw(reply);
  // Nothing to wait for: it is somebody else's, or of people who blocked each other.
  if (reply instanceof RequestFailure && reply.status === 404 && box.textContent !== reply.message) log.begin(line(reply.message));
}

function draw({ messages = [], peerSub, peerReadMaxId = 0, peerTyping }: Partial<DmMessages>) {
  const me = state.user?.sub;
  const first = !dm.lastMsgId;
  const fresh = messages.filter(({ id }) => id > dm.lastMsgId); // two answers may bring the same
  if (fresh.length) {
    const bubbles = html`${fresh.map((message) => renderPrBubble(message, me))}`;
    if (first) log.begin(bubbles, prMarcarDias);
    else log.append(bubbles, prMarcarDias);
    dm.lastMsgId = fresh.at(-1)?.id ?? 0;
    const keys = fresh.map(({ key }) => key);
    outbox.noteDrawn(keys);
    removeUploads(keys);
    prAtualizarEnviar();
    if (!first && fresh.some(({ sender_sub }) => sender_sub !== me)) playMessageDing();
  } else if (first && !box.querySelector('.empty')) log.begin(nothingYet);

  for (const mark of box.querySelectorAll<HTMLElement>('.tick:not(.read)')) {
    if (Number(mark.closest<HTMLElement>('[data-id]')?.dataset.id) <= peerReadMaxId) mark.replaceWith(element(tick(true)));
  }
  drawStatus(!!peerTyping);
  if (peerSub && !dm.peer) void loadPeer(peerSub);
  if (peerSub && first) prefill(peerSub);
  if (fresh.length) void pollDmBadge(); // somebody else may have written, too
}
