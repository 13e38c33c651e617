import { gt, lt, max, sql, sum } from 'drizzle-orm';
import { DAY_MS, MINUTE_MS } from '../../common/time';
import { db } from '../core/db';
import { pushMinutes } from './schema';

/** What became of a push on one device. */
export type PushOutcome = 'delivered' | 'unsubscribed' | 'replaced' | { error: string };

const NOTHING = { delivered: 0, failed: 0, without_device: 0, offers_missed: 0, last_error: '', last_error_at: 0 };

/** Counted here first: a push in every notice would otherwise be a write more. A killed server loses two seconds of it. */
let counts = { ...NOTHING };

/** Counts one push to all devices of somebody. Where a newer one took its place, that one says whether it arrived there. */
export function countPush(outcomes: PushOutcome[], { isOffer }: { isOffer: boolean }) {
  let reached = 0;
  let failed = 0;
  for (const outcome of outcomes) {
    if (outcome === 'delivered') reached++;
    else if (typeof outcome === 'object') {
      failed++;
      Object.assign(counts, { last_error: outcome.error.slice(0, 200), last_error_at: Date.now() });
    }
  }
  counts.delivered += reached;
  counts.failed += failed;
  if (outcomes.includes('replaced')) return;
  if (!reached && !failed) counts.without_device++;
  if (isOffer && !reached) counts.offers_missed++;
}

const thisMinute = () => Math.floor(Date.now() / MINUTE_MS);

/** A job. */
export function storePushCounts() {
  if (Object.values(counts).every((value) => !value)) return;
  const { last_error, last_error_at, ...added } = counts;
  const set = {
    delivered: sql`${pushMinutes.delivered} + ${added.delivered}`,
    failed: sql`${pushMinutes.failed} + ${added.failed}`,
    without_device: sql`${pushMinutes.without_device} + ${added.without_device}`,
    offers_missed: sql`${pushMinutes.offers_missed} + ${added.offers_missed}`,
    ...(last_error && { last_error, last_error_at }),
  };
  db.insert(pushMinutes)
    .values({ minute: thisMinute(), ...counts })
    .onConflictDoUpdate({ target: pushMinutes.minute, set })
    .run();
  db.delete(pushMinutes)
    .where(lt(pushMinutes.minute, thisMinute() - DAY_MS / MINUTE_MS))
    .run();
  counts = { ...NOTHING };
}

export const PUSH_WINDOW_MINUTES = 15;

/** How pushes went in the last quarter of an hour. */
export function recentPushes() {
  const isRecent = gt(pushMinutes.minute, thisMinute() - PUSH_WINDOW_MINUTES);
  const total = db
    .select({
      delivered: sum(pushMinutes.delivered).mapWith(Number),
      failed: sum(pushMinutes.failed).mapWith(Number),
      withoutDevice: sum(pushMinutes.without_device).mapWith(Number),
      offersMissed: sum(pushMinutes.offers_missed).mapWith(Number),
      lastErrorAt: max(pushMinutes.last_error_at),
      // SQLite takes it from the row that holds the maximum.
      lastError: sql<string | null>`${pushMinutes.last_error}`,
    })
    .from(pushMinutes)
    .where(isRecent)
    .get();
  return {
    delivered: total?.delivered ?? 0,
    failed: total?.failed ?? 0,
    withoutDevice: total?.withoutDevice ?? 0,
    offersMissed: total?.offersMissed ?? 0,
    lastError: total?.lastError ? { erro: total.lastError, em: total.lastErrorAt ?? 0 } : undefined,
  };
}
