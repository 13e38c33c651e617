import { eq, inArray } from 'drizzle-orm';
import { db } from '../../core/db';
import { groupMessages, visitors } from '../schema';
import { recountWeekMessages } from './lists';

/** Deletes a message, with the reports on it. */
export function deleteGroupMessage(id: number) {
  db.delete(groupMessages).where(eq(groupMessages.id, id)).run();
  recountWeekMessages();
}

/** Keeps a visitor out of the open rooms, under whatever nickname the browser takes next, and deletes what came from there. */
export function barVisitor(id: string) {
  const holder = db.select({ digest: visitors.holder_digest }).from(visitors).where(eq(visitors.id, id));
  const barred = db.update(visitors).set({ barred: true }).where(inArray(visitors.holder_digest, holder)).returning().all();
  const ids = barred.map((visitor) => visitor.id);
  db.delete(groupMessages).where(inArray(groupMessages.visitor_id, ids)).run();
  recountWeekMessages();
}
