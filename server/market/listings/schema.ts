import { integer, sqliteTable } from 'drizzle-orm/sqlite-core';
import { accountRef } from '../../accounts/schema';
import { SchemaSql } from '../../core/triggers';

/** Somebody's last free listing: who deletes it after its first day waits as long for the next one as who keeps it. */
export const freeListings = sqliteTable('free_listings', {
  seller_sub: accountRef().primaryKey(),
  /** When its time on the air is over. */
  ends_at: integer().notNull(),
});

const RUNNING_BOOST = `EXISTS (SELECT 1 FROM "boosts" WHERE kind = 'market' AND ref_id = "listings".id
  AND views < target_views AND ends_at > unixepoch('subsec') * 1000)`;

const refreshBoosted = `UPDATE "listings" SET boosted = ${RUNNING_BOOST} WHERE id = new.ref_id;`;

/** A listing's `boosted` follows its boosts. */
export const boostedListing = new SchemaSql([
  `CREATE TRIGGER "listings_boosted_insert" AFTER INSERT ON "boosts" WHEN new.kind = 'market' BEGIN ${refreshBoosted} END;`,
  `CREATE TRIGGER "listings_boosted_update" AFTER UPDATE ON "boosts"
    WHEN new.kind = 'market' AND (new.views >= new.target_views OR new.ends_at <> old.ends_at) BEGIN ${refreshBoosted} END;`,
  `CREATE TRIGGER "listings_boosted_delete" AFTER DELETE ON "boosts" WHEN old.kind = 'market' BEGIN ${refreshBoosted.replace('new.', 'old.')} END;`,
]);
