import { showSignInHint } from '../../../shell/account/guest';
import { must } from '../../../shell/dom/query';
import { fmtTime } from '../../../shell/format';
import { html, put } from '../../../shell/html';
import { poll } from '../../../shell/net/poll';
import { failureText, get, isUnauthorized, post, RequestFailure, showError } from '../../../shell/request';
import { state } from '../../../shell/state';
import { chatMontarEmojis, onSend } from '../../chat/compose';
import { createLog, POLL_TIMEOUT_MS } from '../../chat/log';
import { createOutbox } from '../../chat/outbox';
import { chatLimparResposta } from '../../chat/replies';
import { salaAviso } from '../../toasts';
import type { GroupMessages } from '../records';
import { view } from '../room/view';
import { grupos } from '../state';
import { ligarAcoesMensagens } from './actions';
import { currentIdentity, identidadePayload } from './identity';
import { renderChatMsg } from './message';
import { atualizarPresenca } from './presence';
import './chat.css';

/** The chat of one room under one identity, from its start until it is stopped or the room is left. */
interface Session {
  roomId: number;
  /** Whose messages are drawn as the person's own. */
  ownSub: string | undefined;
  signal: AbortSignal;
  /** Whether the box shows the server's answer, be it an empty room. */
  loaded: boolean;
  /** The newest message drawn; 0 while there is none. */
  lastId: number;
  pollNow?: () => Promise<void>;
}

interface ChatHandlers {
  /** The person may no longer read the room. */
  onAccessLost(): unknown;
  /** The server refuses a visitor, or the nickname. */
  onVisitorRefused(error: Error): void;
}

const MESSAGES_POLL_MS = 4000;
const PRESENCE_POLL_MS = 25_000;
const NEAR_END_PX = 120;

const box = must('#grupo-mensagens', view);
const field = must<HTMLTextAreaElement>('#grupo-chat-input', view);
const log = createLog(box, NEAR_END_PX);

const messagesPath = (roomId: number) => `/api/groups/${roomId}/messages`;

export const outbox = createOutbox({
  kind: 'grupo',
  field,
  box: must('#grupo-envio', view),
  post: (roomId, { body, reply, identity }, options) => post(messagesPath(roomId), { body, replyTo: reply?.id ?? 0, ...identity }, options),
  onSent: () => session?.pollNow?.(),
  onError: showError,
});

let controller: AbortController | undefined;
let session: Session | undefined;
let handlers: ChatHandlers | undefined;

/** Wires the chat. */
export function initChat(chatHandlers: ChatHandlers) {
  handlers = chatHandlers;
  ligarAcoesMensagens(box);
  onSend(field, sendMessage);

  const emojiPanel = must('#grupo-emoji-panel', view);
  const emojiButton = must('#grupo-emoji-btn', view);
  chatMontarEmojis(emojiPanel, field);
  emojiButton.addEventListener('click', () => {
    emojiPanel.hidden = !emojiPanel.hidden;
    emojiButton.ariaExpanded = String(!emojiPanel.hidden);
  });
}

/** Starts polling messages and sending presence. A chat that already runs for this room and identity goes on. */
export function iniciarChatSala(roomId: number, privada: boolean) {
  const mayRead = !privada || !!grupos.current?.isMember;
  const ownSub = currentIdentity().sub;
  drawIdentity(privada, mayRead);
  if (mayRead && session?.roomId === roomId && session.ownSub === ownSub && !session.signal.aborted) return;

  stopChat();
  controller = new AbortController();
  const signal = AbortSignal.any([controller.signal, grupos.signal]);
  chatLimparResposta('grupo');
  outbox.open(roomId, signal); // also for a non-member: the server decides
  if (!mayRead) return void log.showStatus('Grupo privado: só entra quem recebeu convite ou foi aprovado. Peça para entrar acima.');

  log.showLoading('Abrindo o chat…');
  const started: Session = { roomId, ownSub, signal, loaded: false, lastId: 0 };
  session = started;
  started.pollNow = poll(() => pollGrupoMessages(started), { everyMs: MESSAGES_POLL_MS, signal });
  const reportPresence = () =>
    atualizarPresenca(
      signal,
      () => iniciarChatSala(roomId, privada),
      (error) => handlers?.onVisitorRefused(error),
    );
  poll(reportPresence, { everyMs: PRESENCE_POLL_MS, signal });
  poll(refreshTimes, { everyMs: PRESENCE_POLL_MS, signal });
}

export function stopChat() {
  controller?.abort();
  session = undefined;
}

function drawIdentity(privada: boolean, shown: boolean) {
  const { isVisitor, name } = currentIdentity();
  const label = must('#grupo-identidade', view);
  label.hidden = !shown;
  put(
    label,
    html`Você está como <b><bdi>${name}</bdi></b> ${isVisitor && html`<span class="tag">visitante</span>`} ${!privada && html`<button class="link">Trocar</button>`}`,
  );
}

const fetchMessages = ({ roomId, signal }: Session, query: string) =>
  get<GroupMessages>(messagesPath(roomId) + query, { signal, timeoutMs: POLL_TIMEOUT_MS });

async function pollGrupoMessages(chat: Session) {
  try {
    for (let more = true; more; ) {
      const reply = await fetchMessages(chat, chat.lastId ? `?after=${chat.lastId}` : '');
      drawNewMessages(chat, reply);
      more = !!reply.more;
    }
  } catch (error) {
    if (chat.signal.aborted) return;
    if (isUnauthorized(error) || (error instanceof RequestFailure && error.status === 403)) handlers?.onAccessLost();
    else if (!chat.loaded) log.showFailure(failureText(error), () => chat.pollNow?.());
  }
}

function drawNewMessages(chat: Session, { messages, nextCursor, removed = [] }: GroupMessages) {
  for (const id of removed) for (const part of box.querySelectorAll(`[data-id="${id}"], [data-quote="${id}"]`)) part.remove();
  const newest = messages.at(-1);
  if (newest) {
    const markup = html`${messages.map(renderChatMsg)}`;
    if (chat.lastId) log.append(markup);
    else {
      log.replace(markup);
      log.continueAbove({ cursor: nextCursor, load: (cursor) => loadOlderMessages(chat, cursor) });
    }
    chat.lastId = newest.id;
    outbox.markDelivered(messages.flatMap(({ key }) => key || []));
  } else if (!chat.loaded) log.showStatus('Sala vazia — mande a primeira mensagem.');
  chat.loaded = true;
}

async function loadOlderMessages(chat: Session, cursor: string) {
  const { messages, nextCursor } = await fetchMessages(chat, `?cursor=${encodeURIComponent(cursor)}`);
  return { markup: html`${messages.map(renderChatMsg)}`, nextCursor };
}

function refreshTimes() {
  for (const time of box.querySelectorAll('time')) {
    const text = fmtTime(Number(time.dataset.at));
    if (time.textContent !== text) time.textContent = text;
  }
}

function sendMessage() {
  if (!field.value.trim()) return;
  const identity = identidadePayload();
  if (!identity) return salaAviso('Escolha um apelido para falar nesta sala.');
  if (!state.user && !identity.comoVisitante) return void showSignInHint();
  outbox.send(identity);
  log.scrollToEnd();
}
