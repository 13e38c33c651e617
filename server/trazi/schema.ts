import { index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { accountRef } from '../accounts/schema';

/** Somebody who drives for others. */
export const drivers = sqliteTable(
  'drivers',
  {
    account_sub: accountRef().primaryKey(),
    city: text().notNull(),
    /** Which of the first drivers they were; null for those who came later. */
    founder_place: integer(),
  },
  (t) => [index('drivers_city').on(t.city, t.account_sub)],
);
