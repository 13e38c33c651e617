import { sql } from 'drizzle-orm';
import { index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { accountRef, openedRadio, visits } from '../../accounts/schema';
import { SchemaSql } from '../../core/triggers';

/** Written as the partial index has it, or SQLite would not use it. */
export const radioOpenings = sql`${visits} where ${openedRadio}`;

/** Uses of what does not stay, or does not say when it was made: a story expires after a day, a boost ends, an event has only its own date. */
export const pastUses = sqliteTable(
  'past_uses',
  { account_sub: accountRef(), tool: text({ enum: ['stories', 'boosts', 'events'] }).notNull(), created_at: integer().notNull() },
  (t) => [index('past_uses_account').on(t.account_sub, t.tool, t.created_at)],
);

const NOW = "CAST(unixepoch('subsec') * 1000 AS INTEGER)";
const logUse = (tool: string, author: string, at = NOW) =>
  `CREATE TRIGGER "${tool}_use" AFTER INSERT ON "${tool}" WHEN new.${author} IS NOT NULL BEGIN INSERT INTO "past_uses" (account_sub, tool, created_at) VALUES (new.${author}, '${tool}', ${at}); END;`;

export const pastUseLog = new SchemaSql([
  logUse('stories', 'author_sub', 'new.created_at'),
  logUse('boosts', 'owner_sub'),
  logUse('events', 'author_sub'),
]);

/** An account's own marks of time: since when it is suspended, and when its person last opened a page. */
export const accountTimes = new SchemaSql([
  `CREATE TRIGGER "accounts_blocked_at" AFTER UPDATE OF "blocked" ON "accounts" WHEN new.blocked <> old.blocked BEGIN UPDATE "accounts" SET blocked_at = CASE WHEN new.blocked THEN ${NOW} END WHERE id = new.id; END;`,
  `CREATE TRIGGER "visits_seen" AFTER INSERT ON "visits" WHEN new.account_sub IS NOT NULL BEGIN UPDATE "accounts" SET last_seen_at = max(coalesce(last_seen_at, 0), new.created_at) WHERE id = new.account_sub; END;`,
]);
