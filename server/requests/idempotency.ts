import { createHash } from 'node:crypto';
import { and, eq, lt, type SQL, sql } from 'drizzle-orm';
import type { AnySQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';
import type { Context, MiddlewareHandler } from 'hono';
import { matchedRoutes, routePath } from 'hono/route';
import { HOUR_MS } from '../../common/time';
import { signedInUser } from '../accounts/access';
import { openSession, openStaffSession } from '../accounts/sessions';
import { countRowsWhere, db } from '../core/db';
import type { Rows } from '../core/little-by-little';
import { isSafeMethod } from '../core/origin';
import { settings } from '../core/settings';
import { type ReplyStore, transaction } from '../core/write';
import { personOf } from './caller';
import { rateLimiter } from './limits';
import { idempotentReplies } from './schema';
import { isUpload } from './size';

const replyById = db
  .select()
  .from(idempotentReplies)
  .where(eq(idempotentReplies.id, sql.placeholder('id')))
  .prepare();

/**
 * For each kind of request, of one account or all guests of an address: more than a school class writes in a room without accounts, and
 * little enough that nobody fills the disk. Whatever else is done there, a food order that is sent again is not placed twice.
 */
const admitReply = rateLimiter(2000, HOUR_MS);

type Rule = Pick<ReplyStore, 'isSameState'> & { stands?(reply: string): boolean };

const rules = new WeakMap<object, Rule>();

function declareRule(rule: Rule): MiddlewareHandler {
  const middleware: MiddlewareHandler = (_, next) => next();
  rules.set(middleware, rule);
  return middleware;
}

const ruleOf = (c: Context) => matchedRoutes(c).flatMap(({ handler }) => rules.get(handler) ?? [])[0];

/**
 * A handler for a route whose first reply counts only while `stands` is true of it. From then on a repetition is another write: somebody
 * has undone or used up the first one meanwhile, and its reply would claim a success that is none.
 */
export const countsWhile = <Reply>(stands: (reply: Reply) => boolean) => declareRule({ stands: (reply) => stands(JSON.parse(reply)) });

/**
 * The same for a route that makes a row of `table` and replies with its `id`: `.post('/api/posts', member, makes(posts), …)`. Once the row
 * is gone, or no longer as `condition` says, a repetition makes another.
 */
export const makes = (table: SQLiteTable & { id: AnySQLiteColumn }, condition?: SQL) =>
  declareRule({
    stands: (reply) => countRowsWhere(table, and(eq(table.id, Number(/"id":(\d+)/.exec(reply)?.[1])), condition)) > 0,
  });

/**
 * A handler for a route that switches something on or off, and says in these fields of its reply how it is now. A repetition switches only
 * what somebody has switched back meanwhile, so it ends as the first reply says.
 */
export const switches = (...fields: string[]) => {
  const stateOf = (reply: string) => JSON.stringify(JSON.parse(reply), fields);
  return declareRule({ isSameState: (one, other) => stateOf(one) === stateOf(other) });
};

/**
 * A write that is repeated under the same `Idempotency-Key` gets the first reply instead of a second effect. `write` stores
 * the reply. What `writeState` does is done again, and so is a request that was refused: it had no effect.
 */
export const idempotency: MiddlewareHandler = async (c, next) => {
  const key = c.req.header('idempotency-key');
  if (!key || isSafeMethod(c)) return next();

  // The account is part of the id, so nobody gets somebody else's reply. So is the body: another text is another write.
  // A file is not read here; its length tells enough.
  const sender = signedInUser(c)?.id;
  const sent = isUpload(c) ? c.req.header('content-length') : await c.req.text();
  const id = createHash('sha256')
    .update(JSON.stringify([key, c.req.method, c.req.path, sender, sent]))
    .digest('base64url');

  const { stands, isSameState } = ruleOf(c) ?? {};
  const store: ReplyStore = {
    isSameState,
    find() {
      const first = replyById.get({ id });
      if (first && stands?.(first.body) === false)
        return void transaction(() => db.delete(idempotentReplies).where(eq(idempotentReplies.id, id)).run());
      const signedIn = first?.signed_in && first.account_sub;
      const signIn = c.req.path === '/api/admin/login' ? openStaffSession : openSession;
      c.set('isSignInRepeated', !!signedIn);
      if (signedIn) transaction(() => signIn(c, signedIn)); // the cookie was lost with the reply
      return first?.body;
    },
    keep(body) {
      const signedIn = c.get('signedIn');
      if (!signedIn && !admitReply(`${personOf(c)} ${routePath(c)}`)) return;
      db.insert(idempotentReplies)
        .values({ id, body, account_sub: signedIn ?? sender, signed_in: !!signedIn })
        .run();
    },
  };
  const first = !isSameState && store.find();
  if (first) return c.body(first, 200, { 'content-type': 'application/json' });
  c.set('replyStore', store);
  await next();
};

/** A repeated sign-in signs in once more; not after the account's password has changed. */
export function deleteSignInReplies(sub: string) {
  db.delete(idempotentReplies)
    .where(and(eq(idempotentReplies.account_sub, sub), eq(idempotentReplies.signed_in, true)))
    .run();
}

export const expiredReplies = (): Rows[] => [
  { table: idempotentReplies, where: lt(idempotentReplies.created_at, Date.now() - settings.idempotencyTtlMs) },
];
