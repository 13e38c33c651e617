import type { HttpBindings } from '@hono/node-server';
import { and, between, eq, isNotNull, lt, notExists } from 'drizzle-orm';
import { type Context, Hono } from 'hono';
import type { MessageKind } from '../../../client/conversations/records';
import { HOUR_MS } from '../../../common/time';
import { member, requireUser } from '../../accounts/access';
import { onAccountDeletion } from '../../accounts/deletion';
import type { Account } from '../../accounts/schema';
import { db } from '../../core/db';
import { Refusal } from '../../core/errors';
import { idParam } from '../../core/validate';
import { transaction } from '../../core/write';
import { deleteMedia, readMedia } from '../../media/media';
import { media } from '../../media/schema';
import { messages, participants } from '../schema';
import { participantOr404 } from './conversations';

/** What the file of a message may be, and the text that stands for it in notices. */
export const FILE_KINDS: Record<Exclude<MessageKind, 'text'>, { mime: string; label: string }> = {
  image: { mime: 'image/', label: '📷 Foto' },
  audio: { mime: 'audio/', label: '🎤 Nota de voz' },
  file: { mime: 'application/pdf', label: '📄 Documento' },
};

const UNSENT_FILE_LIFE_MS = 2 * HOUR_MS;

/** Files that were uploaded for a conversation and that no message holds. */
const isUnsent = and(
  between(media.key, 'dm/', 'dm0'), // the folder, as a range of the primary key
  notExists(db.select({ id: messages.id }).from(messages).where(eq(messages.media_key, media.key))),
);

export function findUnsentFile(sender: string, key: string, kind: keyof typeof FILE_KINDS) {
  const file = db
    .select()
    .from(media)
    .where(and(eq(media.key, key), eq(media.owner_sub, sender), isUnsent))
    .get();
  if (!file?.mime.startsWith(FILE_KINDS[kind].mime)) throw new Refusal(400, 'Este arquivo não chegou. Envie de novo.');
  return file;
}

export function deleteUnsentFiles() {
  const expired = and(isUnsent, lt(media.created_at, Date.now() - UNSENT_FILE_LIFE_MS));
  for (const { key } of db.select({ key: media.key }).from(media).where(expired).all()) deleteMedia(key);
}

/**
 * Whether a script of our own page asks for the content. Reading a message marks it and opening a file destroys it, so
 * neither may happen because somebody followed a link, another site's page asked, or only the headers were wanted.
 */
export const isOwnFetch = (c: Context) =>
  c.req.method === 'GET' &&
  (c.req.header('sec-fetch-site') ?? 'same-origin') === 'same-origin' &&
  (c.req.header('sec-fetch-dest') ?? 'empty') === 'empty';

/** Ids of the messages whose file is being sent right now. */
const opening = new Set<number>();

function destroyFile(messageId: number, key: string) {
  transaction(() => {
    db.update(messages).set({ opened_at: Date.now(), media_key: null }).where(eq(messages.id, messageId)).run();
    deleteMedia(key);
  });
}

// The conversations go with the account, and with them the files that others sent and nobody opened.
onAccountDeletion(({ id }) => {
  const unopened = db
    .select({ key: messages.media_key })
    .from(participants)
    .innerJoin(messages, eq(messages.conversation_id, participants.conversation_id))
    .where(and(eq(participants.account_sub, id), isNotNull(messages.media_key)))
    .all();
  for (const { key } of unopened) if (key) deleteMedia(key);
});

/** A message's file, once and for the recipient alone. It is destroyed when all of it has been sent. */
export async function sendOnce(c: Context, me: Account, id: number) {
  const message = db.select().from(messages).where(eq(messages.id, id)).get();
  if (!message || message.kind === 'text') throw new Refusal(404, 'Esta mídia não está mais aqui.');
  participantOr404(me, message.conversation_id);
  const key = message.media_key;
  if (!key) throw new Refusal(410, 'Esta mídia já foi aberta e não existe mais.');
  if (message.sender_sub === me.id) throw new Refusal(403, 'Só quem recebeu pode abrir, e uma vez só.');
  if (!isOwnFetch(c)) throw new Refusal(403, 'Abra esta mídia na conversa.');
  if (opening.has(id)) throw new Refusal(409, 'Esta mídia está sendo aberta em outro aparelho.');

  const { outgoing } = c.env as HttpBindings;
  opening.add(id);
  outgoing.once('close', () => opening.delete(id));
  const { content, mime } = await readMedia(key);
  outgoing.once('finish', () => destroyFile(id, key)); // not before the read: an error reply finishes, too
  return c.body(content, 200, { 'Content-Type': mime, 'Cache-Control': 'no-store', 'X-Content-Type-Options': 'nosniff' });
}

export const viewOnceRoutes = new Hono().get('/api/dm/messages/:id/media', member, (c) => sendOnce(c, requireUser(c), idParam(c)));
