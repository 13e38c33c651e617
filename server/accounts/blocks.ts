import { eq, or, type SQL, type SQLWrapper, sql } from 'drizzle-orm';
import { db } from '../core/db';
import { accounts, blocks, mutes } from './schema';

const isHidden = sql`(a.blocked or a.archived_at is not null)`;

/**
 * Neither suspended nor archived by the staff: nobody else sees such an account. A list looks through many rows, so the few that
 * are hidden are read once for all of them, by the index `accounts_hidden`; one account is looked up.
 */
const notHidden = (column: SQLWrapper | string) =>
  typeof column === 'string'
    ? sql`not exists (select 1 from ${accounts} as a where a.id = ${column} and ${isHidden})`
    : sql`coalesce(${column}, '') not in (select a.id from ${accounts} as a where ${isHidden})`;

const noBlock = (blocker: unknown, blocked: unknown) =>
  sql`not exists (select 1 from ${blocks} as b where b.blocker_sub = ${blocker} and b.blocked_sub = ${blocked})`;
const noBlockBetween = (one: unknown, other: unknown) => sql`${noBlock(one, other)} and ${noBlock(other, one)}`;

/**
 * The condition of every list that shows people or what they made: neither the viewer nor the account in `column` has
 * blocked the other, and the staff have not hidden it. It holds where the column is null.
 */
export function notBlocked(viewerId: string | SQLWrapper | undefined, column: SQLWrapper | string): SQL {
  if (!viewerId) return notHidden(column);
  return sql`(${noBlockBetween(viewerId, column)} and (${column} = ${viewerId} or ${notHidden(column)}))`;
}

/** The same rule for two accounts at hand; nobody is blocked from somebody whose account is gone. */
export const isBlockedPair = (one: string | undefined, other: string | null) =>
  other !== null && !db.get(sql`select 1 where ${notBlocked(one, other)}`);

/**
 * The condition of what people do together: a conversation, a group, a debate, a ride, a delivery. It goes on when the staff have
 * archived one of them, who is out of the lists and uses the app as before: else their messages would seem sent and reach nobody,
 * and nobody could take the ride that they ask for.
 */
export function mayTalk(viewerId: string | SQLWrapper | undefined, column: SQLWrapper | string): SQL {
  const isThere = sql`not exists (select 1 from ${accounts} as a where a.id = ${column} and a.blocked)`;
  return viewerId ? sql`(${noBlockBetween(viewerId, column)} and ${isThere})` : isThere;
}

/** The same for two accounts at hand. */
export const isSeparatedPair = (one: string | undefined, other: string | null) =>
  other !== null && !db.get(sql`select 1 where ${mayTalk(one, other)}`);

/**
 * `notBlocked` for what does not say whose it is, such as a request or a debate: of the two blocks only that of the account in `column`
 * counts. Else whoever blocks somebody for a moment would see by what vanishes that it is theirs.
 */
export const notBlockedBy = (column: SQLWrapper | string, viewerId: string | undefined): SQL =>
  sql`(${noBlock(column, viewerId ?? null)} and ${notHidden(column)})`;

/** `mayTalk` for such things: somebody does something for whom they do not know yet. */
export const mayServe = (viewerId: string | SQLWrapper | undefined, column: SQLWrapper | string): SQL =>
  sql`(${noBlock(column, viewerId ?? null)} and ${mayTalk(undefined, column)})`;

/** The same for two accounts at hand. */
export const isShutOut = (viewer: string, owner: string) => !db.get(sql`select 1 where ${mayServe(viewer, owner)}`);

/** Beside `notBlocked`, the condition of what comes to the viewer unasked (feed, short videos, stories): they have not muted the account in `column`. */
export const notMuted = (viewerId: string | undefined, column: SQLWrapper | string): SQL =>
  viewerId ? sql`not exists (select 1 from ${mutes} as m where m.muter_sub = ${viewerId} and m.muted_sub = ${column})` : sql`1`;

const me = sql.placeholder('me');
const blockedByMember = db
  .select({ sub: sql<string>`case when ${blocks.blocker_sub} = ${me} then ${blocks.blocked_sub} else ${blocks.blocker_sub} end` })
  .from(blocks)
  .where(or(eq(blocks.blocker_sub, me), eq(blocks.blocked_sub, me)))
  .prepare();

/** Everybody whom an account may not meet, for lists that are held in memory. */
export const blockedSubs = (sub: string) => new Set(blockedByMember.all({ me: sub }).map((one) => one.sub));
