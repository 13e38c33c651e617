import { eq, or, type SQL, type SQLWrapper, sql } from 'drizzle-orm';
import { db } from '../core/db';
import { blocks, mutes } from './schema';

/**
 * The condition of every list that shows people or what they made: neither the viewer nor the account in `column` has
 * blocked the other. It holds for a guest, and where the column is null.
 */
export function notBlocked(viewerId: string | SQLWrapper | undefined, column: SQLWrapper | string): SQL {
  if (!viewerId) return sql`1`;
  const noBlock = (blocker: unknown, blocked: unknown) =>
    sql`not exists (select 1 from ${blocks} as b where b.blocker_sub = ${blocker} and b.blocked_sub = ${blocked})`;
  return sql`(${noBlock(viewerId, column)} and ${noBlock(column, viewerId)})`;
}

/** The same rule for two accounts at hand: whether one of them blocked the other. */
export const isBlockedPair = (one: string | undefined, other: string) => !!one && !db.get(sql`select 1 where ${notBlocked(one, other)}`);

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
