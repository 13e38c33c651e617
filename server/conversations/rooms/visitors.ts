import { randomBytes } from 'node:crypto';
import type { Context } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import { digest } from '../../accounts/accounts';
import { Refusal } from '../../core/fields';
import { Collection } from '../../core/store';

/** Somebody who talks in open rooms under a nickname. Everybody reads the id, so it works only in the browser that made it. */
interface Visitor {
  id: string;
  browser: string;
}

const visitors = new Collection<Visitor>('visitors');

const COOKIE = 'vorale_navegador';
const LONGEST = 400 * 24 * 3600; // browsers keep no cookie for longer

/** Tells browsers apart, and nothing else about them. */
export function rememberBrowser(c: Context) {
  const secret = getCookie(c, COOKIE) ?? randomBytes(24).toString('base64url');
  const secure = c.req.header('x-forwarded-proto') === 'https';
  setCookie(c, COOKIE, secret, { httpOnly: true, sameSite: 'Lax', path: '/api/groups', maxAge: LONGEST, secure });
  return digest(secret);
}

/** Checks that a visitor's id is this browser's; a new one becomes it. */
export function claimVisitor(c: Context, id: string) {
  if (!/^[a-z0-9-]{6,64}$/i.test(id)) throw new Refusal(400, 'Escolha um apelido para falar nesta sala.');
  const browser = rememberBrowser(c);
  const visitor = visitors.get(id) ?? visitors.add({ id, browser });
  if (visitor.browser !== browser)
    throw new Refusal(403, 'Este apelido ficou em outro navegador. Toque em "Trocar" e entre de novo.', { visitorTaken: true });
  return browser;
}

/** Whether a message's author is a visitor of this browser. */
export function isOwnVisitor(c: Context, sender: string) {
  const secret = getCookie(c, COOKIE);
  return !!secret && visitors.get(sender.replace(/^guest:/, ''))?.browser === digest(secret);
}
