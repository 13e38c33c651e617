import type { SQLiteInsertValue, SQLiteTable } from 'drizzle-orm/sqlite-core';
import type { Account } from '../../server/accounts/schema';
import { db } from '../../server/core/db';

/** What a feature's file in features/ gets to work with. */
export interface Town {
  /** 1 in the small town, 100 in the large one. What the town holds grows with it; what one answer holds does not. */
  scale: number;
  /** 50 for each step of `scale`, spread over all cities but `emptyCity`. */
  people: Account[];
  /** The first of them, who makes the calls. Give them the same amount of things in both towns. */
  me: Account;
  emptyCity: string;
  /** From 0 to 1, the same in every run. */
  random(): number;
  pick<T>(items: readonly T[]): T;
}

export interface Call {
  name: string;
  path: string;
  /** Makes it a POST. It is sent some hundred times. */
  body?: object;
  guest?: boolean;
  /** Who makes it, by their place among `people`, if not `me`. */
  by?: number;
  /** Each of the 500 active pages also repeats it at this interval, so it must work for anybody. */
  everyMs?: number;
}

/** What a file in features/ exports as `fill`: it adds its rows, inside a transaction, and gives its common calls. */
export type Fill = (town: Town) => Call[];

const ROWS_PER_INSERT = 250;

export function insertRows<Table extends SQLiteTable>(
  table: Table,
  count: number,
  row: NoInfer<(index: number) => SQLiteInsertValue<Table>>,
) {
  for (let from = 0; from < count; from += ROWS_PER_INSERT) {
    const rows = Array.from({ length: Math.min(ROWS_PER_INSERT, count - from) }, (_, index) => row(from + index));
    db.insert(table).values(rows).onConflictDoNothing().run();
  }
}
