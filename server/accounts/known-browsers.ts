import { randomBytes } from 'node:crypto';
import { and, desc, eq, lt } from 'drizzle-orm';
import type { Context } from 'hono';
import { getCookie } from 'hono/cookie';
import { db } from '../core/db';
import { knownBrowsers } from './schema';
import { COOKIE_LIFE_MS, digest, writeCookie } from './sessions';

/** Stays when somebody signs out, and says nothing to whoever has the device next. */
const COOKIE = 'vorale_aparelho';

/** Of one account. Each private window is another browser. */
const MAX_KNOWN = 30;

const digestOf = (secret: string, sub: string) => digest(`${secret} ${sub}`);

const newestOf = (sub: string) =>
  db.select().from(knownBrowsers).where(eq(knownBrowsers.account_sub, sub)).orderBy(desc(knownBrowsers.opened_at)).all();

/** Whether the browser that asks is new to an account; else when it last opened it, if others have opened it after that. */
export function findBrowser(c: Context, sub: string) {
  const known = newestOf(sub);
  const browser_digest = digestOf(getCookie(c, COOKIE) ?? '', sub);
  const place = known.findIndex((one) => one.browser_digest === browser_digest);
  return { isNew: place < 0 && known.length > 0, beforeOthers: place > 0 ? known[place]?.opened_at : undefined };
}

/** Remembers that the browser that asks opens an account now. */
export function rememberBrowser(c: Context, sub: string) {
  const secret = getCookie(c, COOKIE) || randomBytes(32).toString('base64url');
  writeCookie(c, secret, COOKIE_LIFE_MS, COOKIE);
  db.insert(knownBrowsers)
    .values({ account_sub: sub, browser_digest: digestOf(secret, sub) })
    .onConflictDoUpdate({ target: [knownBrowsers.account_sub, knownBrowsers.browser_digest], set: { opened_at: Date.now() } })
    .run();
  const oldest = newestOf(sub)[MAX_KNOWN - 1]?.opened_at ?? 0;
  db.delete(knownBrowsers)
    .where(and(eq(knownBrowsers.account_sub, sub), lt(knownBrowsers.opened_at, oldest)))
    .run();
}

/** With a new password: whoever has guessed the former one would come back unheard. */
export const forgetBrowsers = (sub: string) => db.delete(knownBrowsers).where(eq(knownBrowsers.account_sub, sub)).run();
