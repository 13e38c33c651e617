import { getTableName } from 'drizzle-orm';
import type { SQLiteColumn } from 'drizzle-orm/sqlite-core';

/** SQL that Drizzle has no words for. Exported from a schema.ts, it becomes part of the migration. */
export class SchemaSql {
  constructor(readonly statements: string[]) {}
}

/**
 * Keeps `counter` at the number of rows whose `reference` holds that row's `key`, also when a cascade deletes them:
 * `export const likeCount = countRows(posts.like_count, likes.post_id)`.
 */
export function countRows(counter: SQLiteColumn, reference: SQLiteColumn, key = 'id') {
  const [parent, child] = [getTableName(counter.table), getTableName(reference.table)];
  const change = (sign: '+' | '-', row: 'new' | 'old') =>
    `UPDATE "${parent}" SET "${counter.name}" = "${counter.name}" ${sign} 1 WHERE ${key} = ${row}."${reference.name}";`;
  const trigger = (suffix: string, event: string, body: string) =>
    `CREATE TRIGGER "${parent}_${counter.name}_${suffix}" AFTER ${event} ON "${child}" BEGIN ${body} END;`;
  return new SchemaSql([
    trigger('insert', 'INSERT', change('+', 'new')),
    trigger('delete', 'DELETE', change('-', 'old')),
    trigger('update', `UPDATE OF "${reference.name}"`, `${change('-', 'old')} ${change('+', 'new')}`),
  ]);
}
