import { count, gte, max, sql } from 'drizzle-orm';
import { startOfBrazilianDay } from '../../common/dates';
import { db } from '../core/db';
import { pendingCalls } from './calls';
import { confirmedAddresses, mapCalls } from './schema';

/** A job: keeps what was counted in memory. A server that is killed loses the last seconds. */
export function saveMapCalls() {
  const last_at = Date.now();
  const day = startOfBrazilianDay(last_at);
  for (const [operation, calls] of pendingCalls) {
    db.insert(mapCalls)
      .values({ day, operation, calls, last_at })
      .onConflictDoUpdate({ target: [mapCalls.day, mapCalls.operation], set: { calls: sql`${mapCalls.calls} + ${calls}`, last_at } })
      .run();
  }
  pendingCalls.clear();
}

/** The calls of each kind since a day, and how many of them since another. */
export const mapUsage = (since: number, monthStart: number) =>
  db
    .select({
      operation: mapCalls.operation,
      calls: sql<number>`coalesce(sum(${mapCalls.calls}) filter (where ${mapCalls.day} >= ${since}), 0)`,
      thisMonth: sql<number>`coalesce(sum(${mapCalls.calls}) filter (where ${mapCalls.day} >= ${monthStart}), 0)`,
      last_at: max(mapCalls.last_at),
    })
    .from(mapCalls)
    .where(gte(mapCalls.day, Math.min(since, monthStart)))
    .groupBy(mapCalls.operation)
    .all();

/** The doors that people have put on the map, and on how many of them at least two agree. */
export function learnedDoors() {
  const { street, number, neighbourhood, city } = confirmedAddresses;
  const doors = db
    .select({ pins: count().as('pins') })
    .from(confirmedAddresses)
    .where(sql`${number} <> ''`)
    .groupBy(city, street, number, neighbourhood)
    .as('doors');
  const found = db
    .select({ known: count(), firm: sql<number>`coalesce(sum(${doors.pins} > 1), 0)` })
    .from(doors)
    .get();
  return found ?? { known: 0, firm: 0 };
}
