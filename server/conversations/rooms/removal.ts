import { and, desc, eq, inArray, type SQL } from 'drizzle-orm';
import { MINUTE_MS } from '../../../common/time';
import { mayDealWith } from '../../accounts/blocks';
import { db } from '../../core/db';
import { afterCommit } from '../../core/write';
import { groupMessages, visitors } from '../schema';
import { notBarred } from './authors';

/** Pages that have a message on screen ask at least once a minute. */
const ANNOUNCED_MS = 5 * MINUTE_MS;
/** Older ones are on few pages. */
const MAX_ANNOUNCED = 200;

/** Messages that are no longer shown since a moment ago, for the pages that have them. Lost on a restart. */
let removed: { id: number; groupId: number; at: number }[] = [];

export function removedMessages(groupId: number) {
  if (removed.length) removed = removed.filter(({ at }) => at > Date.now() - ANNOUNCED_MS);
  const ids = removed.filter((one) => one.groupId === groupId).map(({ id }) => id);
  if (!ids.length) return ids;
  const back = db
    .select({ id: groupMessages.id })
    .from(groupMessages)
    .where(and(inArray(groupMessages.id, ids), mayDealWith(undefined, groupMessages.author_sub), notBarred(groupMessages.visitor_id)))
    .all();
  return ids.filter((id) => !back.some((message) => message.id === id));
}

/**
 * Takes what somebody wrote off the open pages, once the staff have shut them out: no list shows it any more. It is kept, for whoever looks
 * into it later, and comes back with them.
 */
export function withdrawMessages(areTheirs: SQL) {
  const { id, group_id: groupId } = groupMessages;
  const latest = db.select({ id, groupId }).from(groupMessages).where(areTheirs).orderBy(desc(id)).limit(MAX_ANNOUNCED).all();
  afterCommit(() => removed.push(...latest.map((message) => ({ ...message, at: Date.now() }))));
}

/** Keeps a visitor out of the open rooms, under whatever nickname the browser takes next, or lets them in again. */
export function barVisitor(id: string, barred: boolean) {
  const holder = db.select({ digest: visitors.holder_digest }).from(visitors).where(eq(visitors.id, id));
  const changed = db.update(visitors).set({ barred }).where(inArray(visitors.holder_digest, holder)).returning().all();
  const ids = changed.map((visitor) => visitor.id);
  if (barred) withdrawMessages(inArray(groupMessages.visitor_id, ids));
}
