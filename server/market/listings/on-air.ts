import { and, lte, sql } from 'drizzle-orm';
import { db } from '../../core/db';
import { listings } from '../schema';

/** A job: takes listings whose time is over out of the market's indexes. */
export function expireListings() {
  db.update(listings)
    .set({ expired: true })
    .where(and(sql`not ${listings.expired}`, lte(listings.ends_at, Date.now())))
    .run();
}
