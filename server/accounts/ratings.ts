import { type SQL, sql } from 'drizzle-orm';
import type { SQLiteColumn } from 'drizzle-orm/sqlite-core';
import { startOfBrazilianDay } from '../../common/dates';
import { accounts } from './schema';

/** A table's columns for the stars that people give each other. */
export interface Ratings {
  rating: SQLiteColumn;
  by: SQLiteColumn;
  about: SQLiteColumn;
  /**
   * When they were given, where the average must not tell by whom: those of today count from tomorrow on. A table without it
   * keeps one row for each two people.
   */
  hiddenToday?: SQLiteColumn;
}

/**
 * The stars that count, as a table (`about`, `rating`) for every average: the last ones of each person, or one friend with
 * thirty rides would outvote thirty people. Whoever is suspended or has left has no say. `whom` is the condition on `about`.
 */
export function countedRatings({ rating, by, about, hiddenToday: at }: Ratings, whom: SQL): SQL {
  // Of a group's rows SQLite gives the one that has the maximum.
  const last = at && sql`, max(coalesce(${at}, 0))`;
  const isKnown = at && sql`and coalesce(${at}, 0) < ${startOfBrazilianDay(Date.now())}`;
  return sql`(
    select ${about} as about, ${rating} as rating${last} from ${rating.table}
    where ${about} ${whom} and ${rating} is not null and ${by} is not null ${isKnown}
    group by ${about}, ${by} having ${by} not in (select ${accounts.id} from ${accounts} where ${accounts.blocked}))`;
}
