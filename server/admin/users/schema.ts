import { sql } from 'drizzle-orm';
import { visits } from '../../accounts/schema';
import { SchemaSql } from '../../core/triggers';

const IS_RADIO = "path >= '/radio' and path < '/radip'";

/** Who opened the radio: listening itself leaves no trace in the database. */
export const radioVisits = new SchemaSql([`CREATE INDEX "visits_radio" ON "visits" (account_sub, created_at) WHERE ${IS_RADIO};`]);

/** Written as the partial index has it, or SQLite would not use it. */
export const radioOpenings = sql`${visits} where ${sql.raw(IS_RADIO)}`;

/** An account's own marks of time: since when it is suspended, and when its person last opened a page. */
export const accountTimes = new SchemaSql([
  `CREATE TRIGGER "accounts_blocked_at" AFTER UPDATE OF "blocked" ON "accounts" WHEN new.blocked <> old.blocked BEGIN UPDATE "accounts" SET blocked_at = CASE WHEN new.blocked THEN CAST(unixepoch('subsec') * 1000 AS INTEGER) END WHERE id = new.id; END;`,
  `CREATE TRIGGER "visits_seen" AFTER INSERT ON "visits" WHEN new.account_sub IS NOT NULL BEGIN UPDATE "accounts" SET last_seen_at = max(coalesce(last_seen_at, 0), new.created_at) WHERE id = new.account_sub; END;`,
]);
