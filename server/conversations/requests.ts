import type { Context } from 'hono';
import { text, whole } from '../core/validate';

/** How many messages one reply holds at most; the page asks again for the rest. */
export const MAX_NEW_MESSAGES = 200;

/** The reply of a write that adds a row. */
export interface Created {
  ok: true;
  id: number;
}

/** What a message brings, to a conversation or to a room. `replyTo` is 0 for none. */
export const messageFields = { body: text(2000, 'A mensagem'), replyTo: whole(0, Number.MAX_SAFE_INTEGER) };

/** The key under which the page has sent a message. */
export const clientKeyOf = (c: Context) => c.req.header('idempotency-key')?.slice(0, 100) || null;

/** The id of the newest message that the page has; 0 on a first load. */
export function afterParam(c: Context) {
  const after = Number(c.req.query('after'));
  return Number.isSafeInteger(after) && after > 0 ? after : 0;
}
