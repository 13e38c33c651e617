import type { HttpBindings } from '@hono/node-server';
import { type Context, Hono } from 'hono';
import type {
  ConversationList,
  Conversation as ConversationRow,
  DmMessage,
  DmMessages,
  MessageKind,
} from '../../../client/conversations/records';
import { type Account, accounts, requireUser } from '../../accounts/accounts';
import { personOr404 } from '../../accounts/people';
import { fields, oneOf, Refusal, text, whole } from '../../core/fields';
import { Collection, inOneWrite, workedOut } from '../../core/store';
import { deleteMedia, media, readMedia } from '../../media/media';
import { notices, notify } from '../../notices/notices';
import { type Conversation, conversationFor, conversationsOf, peerOf } from './conversations';

/** What one of two people wrote. Its file, if any, is there until it was opened. */
interface Message {
  id: number;
  conversation: number;
  sender_sub: string;
  kind: MessageKind;
  body: string;
  reply_to: number | null;
  media_key: string;
  media_name: string;
  media_size: number;
  duration_ms: number;
  opened_at: number | null;
  created_at: number;
  /** The name of the write that brought it: the page that sent it knows it again. */
  key: string;
}

export const messages = new Collection<Message>('messages');

/** How far somebody has read a conversation: `id` is "<conversation> <sub>". */
export const reads = new Collection<{ id: string; message: number; at: number }>('message-reads');

/** How many messages a screen gets at once. */
const PAGE = 200;

/** The messages of each conversation, the oldest first. */
const talks = workedOut(messages, (all) => {
  const found = new Map<number, Readonly<Message>[]>();
  for (const message of all) {
    const talk = found.get(message.conversation);
    if (talk) talk.push(message);
    else found.set(message.conversation, [message]);
  }
  return found;
});
const talkOf = ({ id }: Conversation) => talks().get(id) ?? [];

/** Files that nobody has opened yet. */
const unopened = workedOut(messages, (all) => all.filter(({ media_key }) => media_key));

const readTo = ({ id }: Conversation, sub: string) => reads.get(`${id} ${sub}`) ?? { message: 0, at: 0 };

/** How many messages wait for somebody in a conversation. */
function unreadIn(conversation: Conversation, sub: string) {
  const talk = talkOf(conversation);
  const { message } = readTo(conversation, sub);
  return talk.slice(talk.findLastIndex(({ id }) => id <= message) + 1).filter(({ sender_sub }) => sender_sub !== sub).length;
}

const unreadTotal = (sub: string) => conversationsOf(sub).reduce((total, conversation) => total + unreadIn(conversation, sub), 0);

/** The bell's unread notices about a conversation. */
const noticesOf = ({ id }: Conversation, sub: string) =>
  notices.filter(({ to, entity, entity_id, read_at }) => to === sub && !read_at && entity === 'conversation' && entity_id === id);

/** Notes that somebody has seen a conversation up to a message. */
function markRead(conversation: Conversation, sub: string, message: number) {
  if (message <= readTo(conversation, sub).message) return;
  const id = `${conversation.id} ${sub}`;
  const at = Date.now();
  const before = reads.get(id);
  if (before) reads.change(before, { message, at });
  else reads.add({ id, message, at });
  for (const notice of noticesOf(conversation, sub)) notices.change(notice, { read_at: at });
}

/**
 * Whether a script of our own page asks. Reading a message marks it and opening a file destroys it, so neither may happen
 * because somebody followed a link or another site's page asked.
 */
const isOwnScript = (c: Context) =>
  (c.req.header('sec-fetch-site') ?? 'same-origin') === 'same-origin' && (c.req.header('sec-fetch-dest') ?? 'empty') === 'empty';

/** A conversation as one of the two has it in the list. */
function rowFor(me: Account, conversation: Conversation): ConversationRow {
  const peer = accounts.get(peerOf(conversation, me.id));
  const last = talkOf(conversation).at(-1);
  return {
    id: conversation.id,
    peer_name: peer?.name ?? '',
    peer_picture: peer?.picture ?? null,
    last_kind: last?.kind ?? 'text',
    last_sender: last?.sender_sub ?? '',
    last_body: last?.body ?? '',
    last_opened_at: last?.opened_at ?? null,
    last_at: last?.created_at ?? conversation.created_at,
    unread: unreadIn(conversation, me.id),
  };
}

function messageFor(me: Account, conversation: Conversation, message: Message): DmMessage {
  const { id, sender_sub, kind, body, created_at, reply_to, opened_at, media_name, media_size, duration_ms } = message;
  const read = readTo(conversation, sender_sub === me.id ? peerOf(conversation, me.id) : me.id);
  const answered = reply_to ? messages.get(reply_to) : undefined;
  return {
    ...{ id, sender_sub, kind, body, created_at, reply_to, opened_at, media_name, media_size, duration_ms },
    key: sender_sub === me.id ? message.key : '',
    read_at: id <= read.message ? read.at : null,
    reply_sub: answered?.sender_sub ?? null,
    reply_kind: answered?.kind ?? null,
    reply_body: answered?.body ?? null,
  };
}

/** When somebody last touched a key in a conversation, by "<conversation> <sub>". Nobody needs it after a restart. */
const typing = new Map<string, number>();
const TYPING = 5000;

/** What the file of a message may be, and what stands for it where there is only text. */
const FILES: Record<Exclude<MessageKind, 'text'>, { mime: string; words: string }> = {
  image: { mime: 'image/', words: '📷 Foto' },
  audio: { mime: 'audio/', words: '🎤 Nota de voz' },
  file: { mime: 'application/pdf', words: '📄 Documento' },
};

/** A file that its sender has sent up and not used yet. */
function unsentFile(me: Account, key: string, kind: keyof typeof FILES) {
  const file = media.get(key);
  const fits = file?.owner === me.id && key.startsWith('dm/') && file.mime.startsWith(FILES[kind].mime);
  if (!fits || unopened().some(({ media_key }) => media_key === key)) throw new Refusal(400, 'Este arquivo não chegou. Envie de novo.');
  return file;
}

/** Messages whose file is on its way to a screen right now. */
const opening = new Set<number>();

function destroyFile(message: Message) {
  deleteMedia(message.media_key);
  messages.change(message, { opened_at: Date.now(), media_key: '' });
}

/** Files that had become no message an hour ago. */
let idle = new Set<string>();

/** Runs every hour: a file that went up and was never sent goes the second time. */
export function forgetUnsentFiles() {
  const sent = new Set(unopened().map(({ media_key }) => media_key));
  const unsent = media.filter(({ key }) => key.startsWith('dm/') && !sent.has(key)).map(({ key }) => key);
  for (const key of unsent) if (idle.has(key)) deleteMedia(key);
  idle = new Set(unsent);
}

export const messageRoutes = new Hono<{ Bindings: HttpBindings }>()
  /** The newest first. A conversation without a word is there only for who began it. */
  .get('/api/conversations', (c) => {
    const me = requireUser(c);
    const mine = conversationsOf(me.id).filter((conversation) => conversation.subs[0] === me.id || talkOf(conversation).length);
    const list = mine.map((conversation) => rowFor(me, conversation)).sort((one, other) => other.last_at - one.last_at);
    const waiting = unopened().filter(({ sender_sub, conversation }) => sender_sub !== me.id && mine.some(({ id }) => id === conversation));
    return c.json<ConversationList>({
      conversations: list,
      unreadTotal: list.reduce((total, { unread }) => total + unread, 0),
      siq: waiting.map(({ id, sender_sub }) => ({ mid: id, who: accounts.get(sender_sub)?.name ?? '' })),
    });
  })

  /** Whoever gets messages has read them, unless the page says that it is hidden. */
  .get('/api/conversations/:id/messages', (c) => {
    const me = requireUser(c);
    const conversation = conversationFor(me, c.req.param('id'));
    const peer = peerOf(conversation, me.id);
    const talk = talkOf(conversation);
    const after = Number(c.req.query('after')) || 0;
    const start = after ? talk.findLastIndex(({ id }) => id <= after) + 1 : Math.max(0, talk.length - PAGE);
    const served = talk.slice(start, start + PAGE);
    if (c.req.query('hidden') !== '1' && isOwnScript(c)) markRead(conversation, me.id, (served.at(-1) ?? talk[start - 1])?.id ?? 0);
    const read = readTo(conversation, peer).message;
    return c.json<DmMessages>({
      messages: served.map((message) => messageFor(me, conversation, message)),
      peerSub: peer,
      peerReadMaxId: talk.findLast(({ id, sender_sub }) => id <= read && sender_sub === me.id)?.id ?? 0,
      peerTyping: (typing.get(`${conversation.id} ${peer}`) ?? 0) > Date.now() - TYPING,
    });
  })

  .post('/api/conversations/:id/messages', async (c) => {
    const me = requireUser(c);
    const { kind, body, replyTo, mediaKey, mediaName, durationMs } = await fields(c, {
      kind: oneOf('text', 'image', 'audio', 'file'),
      body: text(2000, 'A mensagem'),
      replyTo: whole(0, Number.MAX_SAFE_INTEGER),
      mediaKey: text(200),
      mediaName: text(200, 'O nome do arquivo'),
      durationMs: whole(0, 24 * 3_600_000),
    });
    const conversation = conversationFor(me, c.req.param('id'));
    const peer = personOr404(me, peerOf(conversation, me.id));
    const answered = replyTo ? messages.get(replyTo) : undefined;
    if (replyTo && answered?.conversation !== conversation.id) throw new Refusal(400, 'A mensagem que você responde não é desta conversa.');
    if (kind === 'text' && !body) throw new Refusal(400, 'Escreva alguma coisa para enviar.');
    const key = c.req.header('idempotency-key')?.slice(0, 100) ?? '';
    // A phone may have been without a line for longer than answers are kept.
    const sent = key && talkOf(conversation).findLast((message) => message.key === key && message.sender_sub === me.id);
    if (sent) return c.json({ ok: true, id: sent.id });
    const file = kind === 'text' ? undefined : unsentFile(me, mediaKey, kind);
    const { id } = messages.add({
      conversation: conversation.id,
      sender_sub: me.id,
      kind,
      body: file ? '' : body,
      reply_to: answered?.id ?? null,
      media_key: file?.key ?? '',
      media_name: file ? mediaName : '',
      media_size: file?.size ?? 0,
      duration_ms: (file && durationMs) ?? 0,
      opened_at: null,
      created_at: Date.now(),
      key,
    });
    typing.delete(`${conversation.id} ${me.id}`);
    // The bell says once that somebody wrote, however much it was.
    for (const notice of noticesOf(conversation, peer.id)) notices.remove(notice.id);
    const about = { entity: 'conversation', entity_id: conversation.id, text: kind === 'text' ? body : FILES[kind].words } as const;
    notify(peer.id, answered?.sender_sub === peer.id ? 'dm_reply' : 'dm', me, about, { unreadTotal: unreadTotal(peer.id) });
    return c.json({ ok: true, id });
  })

  .post('/api/conversations/:id/typing', (c) => {
    const me = requireUser(c);
    typing.set(`${conversationFor(me, c.req.param('id')).id} ${me.id}`, Date.now());
    return c.body(null, 204);
  })

  /** A message's file, once and for the other person alone. It counts as opened, and is destroyed, when all of it has left here. */
  .get('/api/dm/messages/:id/media', async (c) => {
    const me = requireUser(c);
    const message = messages.get(Number(c.req.param('id')));
    if (!message || message.kind === 'text') throw new Refusal(404, 'Esta mídia não está mais aqui.');
    conversationFor(me, message.conversation);
    if (message.opened_at) throw new Refusal(410, 'Esta mídia já foi aberta e não existe mais.');
    if (message.sender_sub === me.id) throw new Refusal(403, 'Só quem recebeu pode abrir, e uma vez só.');
    if (!isOwnScript(c)) throw new Refusal(403, 'Abra esta mídia na conversa.');
    if (opening.has(message.id)) throw new Refusal(409, 'Esta mídia está sendo aberta em outro aparelho.');

    opening.add(message.id);
    const { outgoing } = c.env;
    outgoing.once('finish', () => void inOneWrite(() => destroyFile(message)).catch(console.error));
    outgoing.once('close', () => opening.delete(message.id));
    const { content, mime } = await readMedia(message.media_key);
    return c.body(content, 200, { 'Content-Type': mime, 'Cache-Control': 'no-store', 'X-Content-Type-Options': 'nosniff' });
  });
