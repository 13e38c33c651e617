import { and, eq, lt, lte, sql } from 'drizzle-orm';
import { db } from '../../core/db';
import { listings } from '../schema';

/** A job: takes listings whose time is over out of the market's indexes. */
export function expireListings() {
  db.update(listings)
    .set({ expired: true })
    .where(and(sql`not ${listings.expired}`, lte(listings.ends_at, Date.now())))
    .run();
}

/** What somebody pays to show stays on the air for as long as they have paid for. */
export function keepOnAir(id: number, until: number) {
  db.update(listings)
    .set({ ends_at: until, expired: false })
    .where(and(eq(listings.id, id), lt(listings.ends_at, until)))
    .run();
}
