import { fmtTime } from '../../../../common/dates';
import { showSignInHint } from '../../../shell/account/guest';
import { html, put } from '../../../shell/html';
import { api, RequestFailure, showError } from '../../../shell/request';
import { state } from '../../../shell/state';
import { openLog } from '../../chat/log';
import { openOutbox } from '../../chat/outbox';
import { salaAviso } from '../../format';
import type { GroupMessages, Presenca } from '../records';
import { drawOnline, drawPeople } from '../room/members';
import { part } from '../room/view';
import { grupos } from '../state';
import { forgetGuestId, identidadePayload, speaker } from './identity';
import { renderChatMsg } from './message';

const box = part('grupo-mensagens');
const log = openLog(box, 120);

/** The chat on screen. */
const chat = {
  room: 0,
  /** Grows with each start and end: a late answer knows that it is late. */
  opened: 0,
  /** Who speaks; another one has other messages as their own. */
  as: undefined as string | undefined,
  /** Whether it shows what the server has. */
  drawn: false,
  /** The newest message drawn; 0 while there is none. */
  last: 0,
  /** Leads to older messages than those drawn. */
  cursor: null as string | null,
};

/** How often the page asks for new messages, and says that it is there, in milliseconds. */
const POLL = 4000;
const BEAT = 25_000;
/** An answer that takes longer than this will not come: it must not keep the others from being asked for. */
const PATIENCE = 8000;

let timer = 0;
let presenceTimer = 0;

const say = (text: string) => html`<p class="loading">${text}</p>`;

export const outbox = openOutbox({
  kind: 'grupo',
  field: part('grupo-chat-input'),
  box: part('grupo-envio'),
  post: (room, { body, reply, as }, options) =>
    api(`/api/groups/${room}/messages`, { method: 'POST', body: JSON.stringify({ body, replyTo: reply?.id ?? 0, ...as }), ...options }),
  sent: () => pollGrupoMessages(),
  explain: showError,
});

/** Opens the chat of a room for whoever speaks there now. One that is open already goes on. */
export function iniciarChatSala(id: number, privada: boolean) {
  drawIdentity(privada);
  if (privada && !grupos.current?.isMember) {
    pausarChatSala();
    outbox.open(id); // the server says no to whoever writes all the same
    return log.begin(say('Grupo privado: só entra quem recebeu convite ou foi aprovado. Peça para entrar acima.'));
  }
  const { key } = speaker();
  if (chat.room === id && chat.as === key) return;
  pausarChatSala();
  Object.assign(chat, { room: id, as: key, drawn: false, last: 0, cursor: null });
  log.begin(say('Abrindo o chat…'));
  outbox.open(id);
  timer = window.setInterval(() => document.hidden || pollGrupoMessages(), POLL);
  presenceTimer = window.setInterval(() => document.hidden || atualizarPresenca(), BEAT);
  void pollGrupoMessages();
  void atualizarPresenca();
}

/** Stops asking for messages and being seen in the room. */
export function pausarChatSala() {
  chat.opened++;
  chat.room = 0;
  window.clearInterval(timer);
  window.clearInterval(presenceTimer);
  outbox.close();
}

document.addEventListener('visibilitychange', () => {
  if (document.hidden || !chat.room) return;
  void pollGrupoMessages();
  void atualizarPresenca();
});

function drawIdentity(privada: boolean) {
  const { visitor, name } = speaker();
  const line = part('grupo-identidade');
  line.hidden = privada && !grupos.current?.isMember;
  put(
    line,
    html`Você está como <b><bdi>${name}</bdi></b> ${visitor && html`<span class="tag">visitante</span>`} ${!privada && html`<button class="link">Trocar</button>`}`,
  );
}

const ask = (room: number, query = '') =>
  api<GroupMessages>(`/api/groups/${room}/messages${query}`, { signal: AbortSignal.timeout(PATIENCE) });

/** Asks for what is new in the room, and draws it at the end. */
export async function pollGrupoMessages(): Promise<void> {
  const { room, opened, last } = chat;
  if (!room) return;
  const reply = await ask(room, last ? `?after=${last}` : '').catch((error: unknown) => error);
  if (opened !== chat.opened) return;
  if (reply instanceof RequestFailure && reply.status === 403) return refused(); // somebody has just put them out
  const { messages, nextCursor, more } = reply as Partial<GroupMessages>;
  if (!messages) return;
  const fresh = messages.filter(({ id }) => id > chat.last); // two answers may bring the same
  if (chat.last) fresh.length && log.append(html`${fresh.map(renderChatMsg)}`);
  else if (fresh.length || !chat.drawn) {
    chat.cursor = nextCursor ?? null;
    log.begin(fresh.length ? html`${fresh.map(renderChatMsg)}` : say('Sala vazia — mande a primeira mensagem.'));
  }
  chat.drawn = true;
  chat.last = fresh.at(-1)?.id ?? chat.last;
  outbox.noteDrawn(fresh.flatMap(({ key }) => key || []));
  if (more) return pollGrupoMessages();
}

let refused = () => {};
/** Called when the person may not read the room any more. */
export const onRefusal = (listener: () => void) => (refused = listener);

/** Whoever reads back gets older messages before they reach the top, in pixels. */
const EARLY = 400;

box.addEventListener('scroll', () => box.scrollTop < EARLY && loadOlder(), { passive: true });

async function loadOlder() {
  const { room, opened, cursor } = chat;
  if (!cursor) return;
  chat.cursor = null;
  const reply = await ask(room, `?cursor=${cursor}`).catch(() => null);
  if (opened !== chat.opened) return;
  chat.cursor = reply?.messages ? reply.nextCursor : cursor;
  if (reply?.messages) log.prepend(html`${reply.messages.map(renderChatMsg)}`);
}

/** Says that the person is in the room, and shows who else is. */
export async function atualizarPresenca() {
  const { room, opened } = chat;
  const identity = identidadePayload();
  if (!room || !identity) return;
  const options = { method: 'POST', body: JSON.stringify(identity), key: crypto.randomUUID() };
  const reply = await api<Presenca>(`/api/groups/${room}/presence`, options).catch((error: unknown) => error);
  if (opened !== chat.opened) return;
  if (reply instanceof RequestFailure && reply.data?.visitorTaken) {
    forgetGuestId();
    return iniciarChatSala(room, false);
  }
  const { online, participantes, eu } = reply as Partial<Presenca>;
  if (!participantes) return;
  drawOnline(online);
  if (grupos.current?.group.tipo === 'publica') drawPeople(participantes, eu);
  for (const time of box.querySelectorAll('time')) {
    const now = fmtTime(Number(time.dataset.at));
    if (time.textContent !== now) time.textContent = now;
  }
}

/** Sends what stands in the field, as whoever the person is in this room now. */
export function enviarNaSala() {
  const identity = identidadePayload();
  if (!identity) return salaAviso('Escolha um apelido para falar nesta sala.');
  if (!state.user && !identity.comoVisitante) return void showSignInHint();
  outbox.send(identity);
  log.toEnd();
}
