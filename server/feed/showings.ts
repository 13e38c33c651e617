import { createHash, randomBytes } from 'node:crypto';
import { and, eq, lt, sql } from 'drizzle-orm';
import type { Context } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import { DAY_MS } from '../../common/time';
import { currentUser } from '../accounts/access';
import { db } from '../core/db';
import { clientAddress } from '../core/limits';
import { showings } from './schema';

const DAILY_SHOWINGS_PER_READER = 3;
/** A guest can drop the cookie and be a new reader, while a school or a carrier puts many real ones behind one address. */
const DAILY_SHOWINGS_PER_ADDRESS = 40;

const BROWSER_COOKIE = 'vorale_leitor';
const BROWSER_COOKIE_AGE_S = 365 * 24 * 3600;

declare module 'hono' {
  interface ContextVariableMap {
    newBrowserId?: string;
  }
}

const today = () => Math.floor(Date.now() / DAY_MS);

/**
 * Whether this request may add one to a number that anybody can raise: the views of a post, a boost or a sponsor. It may a
 * few times a day for each reader and for the guests of each address, so that nobody uses up what somebody else paid for.
 */
export function admitShowing(c: Context, subject: string) {
  const day = today();
  const limit = (source: string, max: number) => ({ max, digest: createHash('sha256').update(`${subject} ${source}`).digest('base64url') });
  const account = currentUser(c);
  const limits = account
    ? [limit(account.id, DAILY_SHOWINGS_PER_READER)]
    : [limit(browserId(c), DAILY_SHOWINGS_PER_READER), limit(clientAddress(c), DAILY_SHOWINGS_PER_ADDRESS)];
  const countOf = (digest: string) =>
    db
      .select()
      .from(showings)
      .where(and(eq(showings.day, day), eq(showings.digest, digest)))
      .get()?.count ?? 0;
  if (limits.some(({ digest, max }) => countOf(digest) >= max)) return false;
  db.insert(showings)
    .values(limits.map(({ digest }) => ({ day, digest, count: 1 })))
    .onConflictDoUpdate({ target: [showings.day, showings.digest], set: { count: sql`count + 1` } })
    .run();
  return true;
}

/** What tells guests apart. A browser that has none is given one. */
export function browserId(c: Context) {
  const known = c.get('newBrowserId') ?? getCookie(c, BROWSER_COOKIE) ?? '';
  if (/^b_[0-9a-f]{18}$/.test(known)) return known;
  const id = `b_${randomBytes(9).toString('hex')}`;
  setCookie(c, BROWSER_COOKIE, id, { httpOnly: true, sameSite: 'Lax', path: '/', maxAge: BROWSER_COOKIE_AGE_S });
  c.set('newBrowserId', id);
  return id;
}

export function deleteOldShowings() {
  db.delete(showings).where(lt(showings.day, today())).run();
}
