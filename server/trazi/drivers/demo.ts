import { eq } from 'drizzle-orm';
import { startOfBrazilianWeek } from '../../../common/dates';
import { DAY_MS, WEEK_MS } from '../../../common/time';
import { db } from '../../core/db';
import { drivers, founderPayments, founders } from './schema';

/** One of the first drivers, half-way through the programme, with somebody who came by their invitation. */
export function addFounder(sub: string, invited: string) {
  const started_at = Date.now() - 16 * DAY_MS;
  db.insert(founders)
    .values({ account_sub: sub, status: 'ativo', code: 'JORGE1', place: 1, city: 'Recife', started_at, ends_at: started_at + 30 * DAY_MS })
    .run();
  db.update(drivers).set({ founder_place: 1 }).where(eq(drivers.account_sub, sub)).run();
  db.update(drivers).set({ invited_by: sub }).where(eq(drivers.account_sub, invited)).run();
  const week = startOfBrazilianWeek(started_at);
  db.insert(founderPayments)
    .values({ account_sub: sub, week, paid_at: week + WEEK_MS + DAY_MS / 2 })
    .run();
}
