import { must } from '../../../shell/dom/query';
import { element, html } from '../../../shell/html';
import { onNewDay } from '../../../shell/net/day';
import { poll } from '../../../shell/net/poll';
import { failureText, get, isMissing, isUnauthorized, post, refusalText } from '../../../shell/request';
import { state } from '../../../shell/state';
import { emptyBlock } from '../../../shell/ui/list';
import { som } from '../../calls/sounds';
import { createLog, POLL_TIMEOUT_MS } from '../../chat/log';
import { createOutbox } from '../../chat/outbox';
import { prToast } from '../../toasts';
import { guestInvitation } from '../invitation';
import { removeUploads } from '../media/uploads';
import type { DmMessage, DmMessages, OlderDmMessages } from '../records';
import { dm } from '../state';
import { pollDmBadge } from '../summary';
import { openedCard, readTick, renderPrBubble } from './bubbles';
import { prMarcarDias } from './days';
import { field, prAtualizarEnviar, prefillFromContext } from './field';
import { clearPeer, drawClosedPeer, drawPeerStatus, loadPeer } from './peer';
import { view } from './view';

const MESSAGES_POLL_MS = 2500;
const NEAR_END_PX = 140;

const box = must('#dm-messages', view);

export const log = createLog(box, NEAR_END_PX);

export const messagesPath = (convId: number) => `/api/conversations/${convId}/messages`;

export const outbox = createOutbox({
  kind: 'dm',
  field,
  box: must('#pr-outbox', view),
  post: (convId, { body, reply }, options) => post(messagesPath(convId), { body, kind: 'text', replyTo: reply?.id ?? 0 }, options),
  onSent: () => pollDmMessages(),
  onError: (error) => prToast(refusalText(error, 'Não deu para enviar agora.')),
});

let pollNow: (() => Promise<void>) | undefined;
onNewDay(() => prMarcarDias(box));

/** Whether the box shows the server's answer, be it an empty conversation. */
let loaded = false;

/** Polls the open conversation now. One that has been left is not polled, so its messages stay unread. */
export const pollDmMessages = async () => pollNow?.();

/** Empties the box and keeps it up to date until `signal` aborts. Resolves after the first poll. */
export function startPollingMessages(convId: number, signal: AbortSignal) {
  dm.lastMsgId = 0;
  loaded = false;
  for (const end of ['data-gone', 'data-closed']) view.removeAttribute(end);
  log.showLoading('Abrindo a conversa…');
  pollNow = poll(() => loadNewMessages(convId, signal), { everyMs: MESSAGES_POLL_MS, signal, immediate: false, whileHidden: true });
  return pollNow();
}

async function loadNewMessages(convId: number, signal: AbortSignal) {
  const firstLoad = !dm.lastMsgId;
  const incoming: DmMessage[] = [];
  try {
    for (let more = true; more; ) {
      const query = new URLSearchParams();
      if (dm.lastMsgId) query.set('after', String(dm.lastMsgId));
      if (document.hidden) query.set('hidden', '1'); // the server then leaves them unread
      const reply = await get<DmMessages>(`${messagesPath(convId)}?${query}`, { signal, timeoutMs: POLL_TIMEOUT_MS });
      draw(reply, (cursor) => loadOlderMessages(convId, cursor, signal));
      incoming.push(...reply.messages);
      more = !!reply.more;
    }
  } catch (error) {
    if (!signal.aborted) drawFailure(error);
  }
  if (!incoming.length) return;
  if (!firstLoad && incoming.some(({ sender_sub }) => sender_sub !== state.user?.sub)) som('mensagem');
  void pollDmBadge(); // not silent: somebody else may have written, too
}

const bubblesOf = (messages: DmMessage[]) => html`${messages.map((message) => renderPrBubble(message, state.user?.sub))}`;

async function loadOlderMessages(convId: number, cursor: string, signal: AbortSignal) {
  const path = `${messagesPath(convId)}?cursor=${encodeURIComponent(cursor)}`;
  const { messages, nextCursor } = await get<OlderDmMessages>(path, { signal, timeoutMs: POLL_TIMEOUT_MS });
  return { markup: bubblesOf(messages), nextCursor };
}

function draw(
  { messages, peerSub, peerReadMaxId, peerTyping, unopened, olderCursor, closed }: DmMessages,
  loadOlder: (cursor: string) => ReturnType<typeof loadOlderMessages>,
) {
  const isFirstPage = !dm.lastMsgId;
  view.removeAttribute('data-gone');
  view.toggleAttribute('data-closed', !!closed);
  if (closed) drawClosedPeer(peerSub, closed);
  else if (dm.peer?.closed) clearPeer();
  if (messages.length) {
    if (isFirstPage) {
      log.replace(bubblesOf(messages), prMarcarDias);
      log.continueAbove({ cursor: olderCursor, load: loadOlder, decorate: prMarcarDias });
    } else log.append(bubblesOf(messages), prMarcarDias);
    dm.lastMsgId = messages.at(-1)?.id ?? 0;
    const keys = messages.flatMap(({ key }) => key || []);
    outbox.markDelivered(keys);
    removeUploads(keys);
    prAtualizarEnviar();
  } else if (!loaded) log.replace(closed ? emptyBlock('Vocês não escreveram nada sobre o negócio.') : noMessagesYet);
  loaded = true;

  for (const tick of box.querySelectorAll('.tick:not(.read)')) {
    if (Number(tick.closest<HTMLElement>('[data-id]')?.dataset.id) <= peerReadMaxId) tick.replaceWith(element(readTick(true)));
  }
  for (const card of box.querySelectorAll<HTMLElement>('.mine [data-media]'))
    if (!unopened.includes(Number(card.dataset.media))) card.replaceWith(element(openedCard));
  drawPeerStatus(peerTyping);
  if (!dm.peer) void loadPeer(peerSub);
  if (isFirstPage && !closed) prefillFromContext(peerSub);
}

/** Messages on screen stay through a failure, unless the conversation is gone: somebody else's, or ended by a block. */
function drawFailure(error: unknown) {
  if (isMissing(error)) {
    dm.lastMsgId = 0;
    loaded = false;
    view.dataset.gone = '';
    log.showMissing(error.message, { href: '/devu-vave', label: 'Ver suas conversas' });
  } else if (loaded) return;
  else if (isUnauthorized(error)) {
    loaded = true;
    log.replace(guestInvitation);
  } else log.showFailure(failureText(error), pollDmMessages);
}

const noMessagesYet = emptyBlock(
  html`<span aria-hidden="true">👋</span><h2>Sem mensagens ainda</h2><p class="meta">Mande um oi. Voz, foto e documento abrem só uma vez.</p>`,
);
