import { setTimeout } from 'node:timers/promises';
import { type SQL, sql } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { db } from './db';
import { transaction } from './write';

export interface Rows {
  table: SQLiteTable;
  where: SQL;
  /** For what else changes with some of them, in the same transaction. */
  onDeleted?: (rows: Record<string, unknown>[]) => unknown;
}

const ROWS_AT_ONCE = 500;

/**
 * Deletes rows of which there may be tens of thousands, before that to which they belong: if they went together with it, everybody
 * would wait for seconds. Others are answered between two steps, and whatever comes meanwhile goes by its foreign key.
 */
export async function deleteLittleByLittle(attached: Rows[]) {
  for (const { table, where, onDeleted } of attached) {
    for (let deleted = ROWS_AT_ONCE; deleted === ROWS_AT_ONCE; ) {
      const began = performance.now();
      const some = sql`select rowid from ${table} where ${where} limit ${ROWS_AT_ONCE}`;
      deleted = transaction(() => {
        const rows = db.all<Record<string, unknown>>(sql`delete from ${table} where rowid in (${some}) returning *`);
        onDeleted?.(rows);
        return rows.length;
      });
      if (deleted) await setTimeout(performance.now() - began);
    }
  }
}

const ITEMS_AT_ONCE = 100;

/** Does something for each of perhaps thousands. The first hundred are done at once; others are answered between two steps. */
export async function forEachLittleByLittle<Item>(items: Item[], work: (item: Item) => unknown) {
  for (let from = 0; from < items.length; from += ITEMS_AT_ONCE) {
    const began = performance.now();
    transaction(() => items.slice(from, from + ITEMS_AT_ONCE).forEach((item) => void work(item)));
    await setTimeout(performance.now() - began);
  }
}
