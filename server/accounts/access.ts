import { eq } from 'drizzle-orm';
import type { SQLiteColumn } from 'drizzle-orm/sqlite-core';
import type { Context, MiddlewareHandler } from 'hono';
import { ACCOUNT_HEADER } from '../../common/account-header';
import { db } from '../core/db';
import { Refusal } from '../core/errors';
import { isSafeMethod } from '../core/origin';
import { readBody, text } from '../core/validate';
import type { Account } from './schema';
import { accountInUse, accountOfSession, isStaffSession } from './sessions';
import { requireOthers, roleOf, type StaffPermission, worksHere } from './staff';
import { idsOf, type Person, recordCall } from './staff-work';

/** Who may call a route. */
export type Access = 'anybody' | 'member' | `staff:${string}`;

const SIGN_IN = 'Entre na sua conta para continuar.';

/** Whom the device's cookie stands for now, whatever the page shows: for what anybody may ask, such as who is signed in. */
export function signedInUser(c: Context): Account | undefined {
  const account = accountInUse(c);
  return account?.blocked ? undefined : account;
}

/**
 * The account that a request speaks for, as it is in the database now; undefined for a guest. Refuses a page that shows another
 * one: it would read and write in the wrong name.
 */
export function currentUser(c: Context): Account | undefined {
  const account = signedInUser(c);
  const shown = c.req.header(ACCOUNT_HEADER);
  if (c.req.path.startsWith('/api/')) c.header(ACCOUNT_HEADER, account?.id ?? ''); // media are cached for everybody
  if (shown === undefined || shown === (account?.id ?? '')) return account;
  const isRead = isSafeMethod(c);
  if (account && (shown || !isRead)) throw new Refusal(409, 'Este navegador está em outra conta agora. Atualize a página.');
  if (!account && !isRead) throw new Refusal(401, SIGN_IN); // else it would write as a guest
  return account;
}

/** The same where only members get an answer: a guest is asked to sign in. */
export function requireUser(c: Context): Account {
  const account = currentUser(c);
  if (!account) throw new Refusal(401, SIGN_IN);
  return account;
}

/**
 * For an answer that was held back: refuses it if the session that asked has ended meanwhile, by a new password, say. Its cookie may be
 * gone and the session not: somebody has signed in again in another tab, and their call goes on.
 */
export function requireSession(id: number): Account {
  const account = accountOfSession(id);
  if (!account) throw new Refusal(401, SIGN_IN);
  return account;
}

export const hasPermission = (account: Account | undefined, permission: StaffPermission) =>
  !!account && !!roleOf(account.id)?.permissoes.includes(permission);

/** The member of staff who asks from the panel. Without a permission, any of them. */
export function requireStaff(c: Context, permission?: StaffPermission): Account {
  const account = requireUser(c);
  if (worksHere(account.id) && !isStaffSession(c)) throw new Refusal(401, 'Entre no painel para continuar.');
  if (permission ? !hasPermission(account, permission) : !roleOf(account.id)) throw new Refusal(403, 'Isto é só para a equipe da Voralê.');
  return account;
}

type About = (c: Context) => Person | Person[] | Promise<Person>;

interface Declaration {
  access: Access;
  /** Whom a call of the staff is about. */
  about?: About[];
}

const declared = new WeakMap<object, Declaration>();

/** The access that a route's handler declares, if it is one of the three below. */
export const accessOf = (handler: object) => declared.get(handler)?.access;

export const saysWhomItIsAbout = (handler: object) => !!declared.get(handler)?.about?.length;

function declare(declaration: Declaration, middleware: MiddlewareHandler) {
  declared.set(middleware, declaration);
  return middleware;
}

// Every route names one of these as its first handler: `.get('/api/saved', member, (c) => …)`. The server does not start otherwise.

export const anybody = declare({ access: 'anybody' }, (_, next) => next());

export const member = declare({ access: 'member' }, (c, next) => {
  requireUser(c);
  return next();
});

/**
 * Somebody who has signed in to the panel, and may do this there. A route that changes something, or opens what somebody has told
 * the network alone, also says whom it is about: that is written down, and nobody decides about themselves while a colleague can.
 */
export const staff = (permission?: StaffPermission, ...about: About[]) =>
  declare({ access: `staff:${permission ?? ''}`, about }, async (c, next) => {
    const me = requireStaff(c, permission);
    if (!about.length) return next();
    // Afterwards the row that names them may be gone.
    const people = idsOf((await Promise.all(about.map((find) => find(c)))).flat());
    if (permission && !isSafeMethod(c)) requireOthers(me, people, permission);
    await recordCall(c, me, people, next);
  });

export const aboutNobody = () => null;

/** Whoever stands in the address, as `:sub`. */
export const aboutAddressed = (c: Context) => c.req.param('sub');

/** Whoever stands in the body, as `sub`. */
export const aboutNamed = async (c: Context) => (await readBody(c, { sub: text(60) })).sub;

/** Whose row the address names: `aboutOwner(payments.payer_sub, payments.id)`. */
export const aboutOwner =
  (owner: SQLiteColumn, key: SQLiteColumn, param = 'id'): About =>
  (c) =>
    db
      .select({ sub: owner })
      .from(owner.table)
      .where(eq(key, c.req.param(param)))
      .get()?.sub as Person;
