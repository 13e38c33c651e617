import { and, eq, gt, lte } from 'drizzle-orm';
import { DAY_MS } from '../../common/time';
import { countRowsWhere, db } from '../core/db';
import { Refusal } from '../core/errors';
import type { Rows } from '../core/little-by-little';
import { type Account, accounts, formerHandles } from './schema';
import { digest } from './sessions';

/** How long nobody else gets a handle that somebody has given up: links, mentions and tickets still mean that person. */
const REST_MS = 180 * DAY_MS;
/** Somebody who renamed again and again could otherwise keep all good handles from others. */
const MAX_FORMER = 5;

const findFormer = (handle: string) =>
  db
    .select()
    .from(formerHandles)
    .where(and(eq(formerHandles.handle_digest, digest(handle)), gt(formerHandles.free_at, Date.now())))
    .get();

const accountWhere = (column: typeof accounts.id | typeof accounts.username, value: string): Account | undefined =>
  db.select().from(accounts).where(eq(column, value)).get();

/** The account that has a handle, or had it until some months ago. It may be written as in a text: with its "@", in any case, before a full stop. */
export function findByHandle(typed: string) {
  const handle = typed.toLowerCase().replace(/^@|\.+$/g, '');
  return accountWhere(accounts.username, handle) ?? accountWhere(accounts.id, findFormer(handle)?.account_sub ?? '');
}

type Bearer = (handle: string) => string | undefined;

const bearers: Bearer[] = [];

/** For handles that people show elsewhere than in their account: `bearer` says whose one is. It is then nobody else's. */
export const alsoBearsHandle = (bearer: Bearer) => bearers.push(bearer);

/** Whether a handle is that of another account than `sub`, or was until some months ago. */
export const isForeignHandle = (handle: string, sub?: string) =>
  [accountWhere(accounts.username, handle)?.id, findFormer(handle)?.account_sub, ...bearers.map((bearer) => bearer(handle))].some(
    (owner) => owner !== undefined && owner !== sub, // null: of somebody who has left
  );

/** Keeps somebody's handle from others once they have another, or leave. */
export function restHandle({ id: account_sub, username }: Account) {
  const rest = { account_sub, free_at: Date.now() + REST_MS };
  db.insert(formerHandles)
    .values({ handle_digest: digest(username), ...rest })
    .onConflictDoUpdate({ target: formerHandles.handle_digest, set: rest })
    .run();
}

/** For a change of the handle, before it is made. */
export function giveUpHandle(sub: string, handle: string) {
  const before = accountWhere(accounts.id, sub);
  if (!before || before.username === handle) return;
  db.delete(formerHandles)
    .where(eq(formerHandles.handle_digest, digest(handle)))
    .run();
  if (countRowsWhere(formerHandles, eq(formerHandles.account_sub, before.id)) >= MAX_FORMER)
    throw new Refusal(409, `Você já mudou de @ ${MAX_FORMER} vezes nos últimos meses. Volte a um dos anteriores ou fique com este.`);
  restHandle(before);
}

export const restedHandles = (): Rows[] => [{ table: formerHandles, where: lte(formerHandles.free_at, Date.now()) }];
