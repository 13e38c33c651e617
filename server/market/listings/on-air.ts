import { and, lte, sql } from 'drizzle-orm';
import { db } from '../../core/db';
import { boosts, listings } from '../schema';

/** A job: takes listings whose time is over out of the market's indexes. */
export function expireListings() {
  db.update(listings)
    .set({ expired: true })
    .where(and(sql`not ${listings.expired}`, lte(listings.ends_at, Date.now())))
    .run();
}

/** A job: listings whose boost has run out go back among the others. */
export function endBoosts() {
  const running = sql`select 1 from ${boosts} where kind = 'market' and ref_id = ${listings.id} and views < target_views and ${boosts.ends_at} > ${Date.now()}`;
  db.update(listings).set({ boosted: false }).where(sql`${listings.boosted} and not exists (${running})`).run();
}
