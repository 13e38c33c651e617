import { eq, inArray, type SQL } from 'drizzle-orm';
import { MINUTE_MS } from '../../../common/time';
import { db } from '../../core/db';
import { afterCommit } from '../../core/write';
import { deleteQuote } from '../../notices/notices';
import { groupMessages, visitors } from '../schema';
import { recountWeekMessages } from './lists';

/** Pages that have a message on screen ask at least once a minute. */
const ANNOUNCED_MS = 5 * MINUTE_MS;

/** Messages that were deleted of late, for the pages that show them. Lost on a restart. */
let removed: { id: number; groupId: number; at: number }[] = [];

export function removedMessages(groupId: number) {
  if (removed.length) removed = removed.filter(({ at }) => at > Date.now() - ANNOUNCED_MS);
  return removed.filter((one) => one.groupId === groupId).map(({ id }) => id);
}

function deleteMessages(condition: SQL) {
  const deleted = db.delete(groupMessages).where(condition).returning().all();
  for (const { author_sub, group_id, body } of deleted) if (author_sub) deleteQuote(author_sub, 'group_reply', group_id, body);
  afterCommit(() => removed.push(...deleted.map(({ id, group_id }) => ({ id, groupId: group_id, at: Date.now() }))));
  recountWeekMessages();
}

/** Deletes a message, with the reports on it. */
export const deleteGroupMessage = (id: number) => deleteMessages(eq(groupMessages.id, id));

/** Keeps a visitor out of the open rooms, under whatever nickname the browser takes next, and deletes what came from there. */
export function barVisitor(id: string) {
  const holder = db.select({ digest: visitors.holder_digest }).from(visitors).where(eq(visitors.id, id));
  const barred = db.update(visitors).set({ barred: true }).where(inArray(visitors.holder_digest, holder)).returning().all();
  deleteMessages(
    inArray(
      groupMessages.visitor_id,
      barred.map((visitor) => visitor.id),
    ),
  );
}
