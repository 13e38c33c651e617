import { sql } from 'drizzle-orm';
import { index, integer, real, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import type { VeiculoTrazi } from '../../../client/trazi/records';
import { accountRef, optionalAccountRef } from '../../accounts/schema';
import { bool } from '../../core/columns';

/** Somebody who drives for others, from the registration on. */
export const drivers = sqliteTable(
  'drivers',
  {
    account_sub: accountRef().primaryKey(),
    city: text().notNull(),
    /** The model, as typed. */
    vehicle: text().notNull().default(''),
    color: text().notNull().default(''),
    plate: text().notNull().default(''),
    /** The only kind of ride that they are offered; null for every kind. */
    category: text().$type<VeiculoTrazi>(),
    /** The staff has seen their papers. */
    verified: bool(),
    /** Only a released driver can be online, and whoever is suspended goes offline. */
    online: bool(),
    lat: real(),
    lng: real(),
    /** When they were there. */
    seen_at: integer().notNull().default(0),
    /** Where passengers pay to. */
    pix_key: text().notNull().default(''),
    /** The founder whose code they brought. */
    invited_by: optionalAccountRef(),
    /** Which of the first drivers they were; null for those who came later. */
    founder_place: integer(),
  },
  (t) => [index('drivers_online').on(t.city).where(sql`online`), index('drivers_inviter').on(t.invited_by)],
);

export type Driver = typeof drivers.$inferSelect;
