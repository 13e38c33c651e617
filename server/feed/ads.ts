import { and, desc, eq, gt, inArray, lte } from 'drizzle-orm';
import type { FeedPage } from '../../client/feed/records';
import { DAY_MS } from '../../common/time';
import { db } from '../core/db';
import { ads, type brands, promotions, type tips } from './schema';

/** The condition for what the staff entered to be shown now. */
export const isOnAir = (table: typeof ads | typeof brands | typeof tips) =>
  and(eq(table.active, true), lte(table.starts_at, Date.now()), gt(table.ends_at, Date.now()));

/** The newest paid announcement on air in a city. */
export const adFor = (city: string): FeedPage['sponsored'] =>
  db
    .select({ title: ads.title, body: ads.body, link: ads.link })
    .from(ads)
    .where(and(inArray(ads.city, [city, 'todas']), isOnAir(ads)))
    .orderBy(desc(ads.id))
    .get() ?? null;

/** Another one each day. */
export function promotionOfToday(): FeedPage['casa'] {
  const all = db.select().from(promotions).all();
  return all[Math.floor(Date.now() / DAY_MS) % all.length] ?? null;
}
