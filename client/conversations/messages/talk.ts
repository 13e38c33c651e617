import { add, element, html, put } from '../../shell/html';
import { api, RequestFailure } from '../../shell/request';
import { state } from '../../shell/state';
import { pollDmBadge } from './badge';
import { prMarcarDias, renderPrBubble, tick } from './bubbles';
import { playMessageDing } from './ding';
import { forgetArrived, prefill } from './field';
import { drawOutbox, noteDrawn } from './outbox';
import { drawStatus, loadPeer } from './peer';
import type { DmMessages } from './records';
import { dm, isLate } from './state';
import { part } from './view';

const box = part('dm-messages');

/** Whoever is this near to the end, in pixels, reads what is new; all others stay where they are. */
const NEAR = 140;
let atEnd = true;

const leftToScroll = () => box.scrollHeight - box.scrollTop - box.clientHeight;
export function scrollToEnd() {
  box.scrollTop = box.scrollHeight;
  atEnd = true;
}

box.addEventListener('scroll', () => (atEnd = leftToScroll() < NEAR), { passive: true });
// A keyboard or a longer text in the field takes room from the messages: the last one stays in sight.
new ResizeObserver(() => atEnd && scrollToEnd()).observe(box);

const say = (text: string) => box.textContent !== text && put(box, html`<p class="loading">${text}</p>`);

const nothingYet = html`
  <div class="empty"><span aria-hidden="true">👋</span><h2>Sem mensagens ainda</h2><p class="meta">Mande um oi. Voz, foto e documento abrem só uma vez.</p></div>`;

/** An answer that takes longer than this, in milliseconds, will not come: it must not keep the others from being asked for. */
const PATIENCE = 8000;

export function clearTalk() {
  dm.lastMsgId = 0;
  say('Abrindo a conversa…');
  scrollToEnd();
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
  if (reply instanceof Error || !reply) {
    // Nothing to wait for: it is somebody else's, or of people who blocked each other.
    if (reply instanceof RequestFailure && reply.status === 404) say(reply.message);
    return;
  }
  draw(convId, reply as Partial<DmMessages>);
}

function draw(conversation: number, { messages = [], peerSub, peerReadMaxId = 0, peerTyping }: Partial<DmMessages>) {
  const me = state.user?.sub;
  const first = !dm.lastMsgId;
  const near = first || leftToScroll() < NEAR;
  const fresh = messages.filter(({ id }) => id > dm.lastMsgId); // two answers may bring the same
  box.ariaLive = first ? 'off' : 'polite'; // a screen reader tells what is new, not the whole conversation
  if (fresh.length) {
    if (first) box.replaceChildren();
    add(box, html`${fresh.map((message) => renderPrBubble(message, me))}`);
    dm.lastMsgId = fresh.at(-1)?.id ?? 0;
    prMarcarDias(box);
    const keys = fresh.flatMap(({ key }) => key || []);
    noteDrawn(conversation, keys);
    forgetArrived(keys);
    if (!first && fresh.some(({ sender_sub }) => sender_sub !== me)) playMessageDing();
  } else if (first && !box.querySelector('.empty')) put(box, nothingYet);
  drawOutbox();
  if (near && fresh.length) scrollToEnd();

  for (const mark of box.querySelectorAll<HTMLElement>('.tick:not(.read)')) {
    if (Number(mark.closest<HTMLElement>('[data-id]')?.dataset.id) <= peerReadMaxId) mark.replaceWith(element(tick(true)));
  }
  drawStatus(!!peerTyping);
  if (peerSub && !dm.peer) void loadPeer(peerSub);
  if (peerSub && first) prefill(peerSub);
  if (fresh.length) void pollDmBadge(); // somebody else may have written, too
}
