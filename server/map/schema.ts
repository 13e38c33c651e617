import { index, integer, primaryKey, real, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { accountRef } from '../accounts/schema';
import type { MapOperation } from './calls';

/** Somebody put the pin on the door of an address. Whoever looks for it later is shown that door first. */
export const confirmedAddresses = sqliteTable(
  'confirmed_addresses',
  {
    account_sub: accountRef(),
    street: text().notNull(),
    number: text().notNull(),
    neighbourhood: text().notNull(),
    /** A slug. */
    city: text().notNull(),
    lat: real().notNull(),
    lng: real().notNull(),
    confirmed_at: integer().notNull(),
  },
  (t) => [
    primaryKey({ columns: [t.account_sub, t.city, t.street, t.number, t.neighbourhood] }),
    index('confirmed_addresses_door').on(t.city, t.street, t.number, t.confirmed_at),
    index('confirmed_addresses_recent').on(t.account_sub, t.confirmed_at),
  ],
);

/** How often the town was asked for something, by day and kind. What was asked for is not kept. */
export const mapCalls = sqliteTable(
  'map_calls',
  {
    /** Midnight in Brazil. */
    day: integer().notNull(),
    operation: text().$type<MapOperation>().notNull(),
    calls: integer().notNull(),
    last_at: integer().notNull(),
  },
  (t) => [primaryKey({ columns: [t.day, t.operation] })],
);
