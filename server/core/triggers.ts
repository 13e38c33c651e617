import { getTableName, type SQL } from 'drizzle-orm';
import { type SQLiteColumn, SQLiteSyncDialect, type SQLiteTable } from 'drizzle-orm/sqlite-core';

/** Triggers and search tables, which Drizzle has no words for. Exported from a schema.ts, they become part of server/migrations/triggers.sql. */
export class SchemaSql {
  constructor(readonly statements: string[]) {}
}

/** What queries and triggers share, as a trigger's text. */
export const triggerText = (query: SQL) => new SQLiteSyncDialect().sqlToQuery(query).sql;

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
  const count = `SELECT count(*) FROM "${child}" WHERE "${reference.name}" = "${parent}".${key}`;
  return new SchemaSql([
    `UPDATE "${parent}" SET "${counter.name}" = (${count});`, // for rows that were there before their counter
    trigger('insert', 'INSERT', change('+', 'new')),
    trigger('delete', 'DELETE', change('-', 'old')),
    trigger('update', `UPDATE OF "${reference.name}"`, `${change('-', 'old')} ${change('+', 'new')}`),
  ]);
}

/**
 * Keeps in `kept` what `value`, SQL on a row of `parent`, was when `reference` was set to that row: neither a change of it nor its
 * end reaches what two people have agreed on.
 */
export function keepAsOf(kept: SQLiteColumn, reference: SQLiteColumn, parent: SQLiteTable, value: string) {
  const [table, column] = [getTableName(kept.table), reference.name];
  const write = (row: string) =>
    `UPDATE "${table}" SET "${kept.name}" = (SELECT ${value} FROM "${getTableName(parent)}" WHERE id = ${row}."${column}")`;
  const trigger = (suffix: string, event: string) =>
    `CREATE TRIGGER "${table}_${kept.name}_${suffix}" AFTER ${event} ON "${table}" WHEN new."${column}" IS NOT NULL BEGIN ${write('new')} WHERE id = new.id; END;`;
  return new SchemaSql([
    `${write(`"${table}"`)} WHERE "${kept.name}" IS NULL AND "${column}" IS NOT NULL;`, // for rows that were there before
    trigger('insert', 'INSERT'),
    trigger('update', `UPDATE OF "${column}"`),
  ]);
}
