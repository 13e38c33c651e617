import type { Context, MiddlewareHandler } from 'hono';
import { ACCOUNT_HEADER } from '../../common/account-header';
import { Refusal } from '../core/errors';
import { isSafeMethod } from '../core/origin';
import type { Account } from './schema';
import { accountInUse, accountOfSession, isStaffSession } from './sessions';
import { roleOf, type StaffPermission, worksHere } from './staff';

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

const declared = new WeakMap<object, Access>();

/** The access that a route's handler declares, if it is one of the three below. */
export const accessOf = (handler: object) => declared.get(handler);

function declareAccess(access: Access, check: (c: Context) => unknown) {
  const middleware: MiddlewareHandler = (c, next) => {
    check(c);
    return next();
  };
  declared.set(middleware, access);
  return middleware;
}

// Every route names one of these as its first handler: `.get('/api/saved', member, (c) => …)`. The server does not start otherwise.

export const anybody = declareAccess('anybody', () => {});

export const member = declareAccess('member', requireUser);

/** Somebody who has signed in to the panel, and may do this there. */
export const staff = (permission?: StaffPermission) => declareAccess(`staff:${permission ?? ''}`, (c) => requireStaff(c, permission));
