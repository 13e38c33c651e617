import { index, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { accountRef } from '../accounts/schema';

/** Somebody who drives for others. */
export const drivers = sqliteTable('drivers', { account_sub: accountRef().primaryKey(), city: text().notNull() }, (t) => [
  index('drivers_city').on(t.city, t.account_sub),
]);
