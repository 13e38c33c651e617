import { sql } from 'drizzle-orm';
import { index, integer, primaryKey, real, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import type { VeiculoTrazi } from '../../../client/trazi/records';
import { accountRef, optionalAccountRef } from '../../accounts/schema';
import { bool, createdAt } from '../../core/columns';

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
    /** Their place in the programme for the first drivers, while they are in it. */
    founder_place: integer(),
  },
  (t) => [
    index('drivers_online').on(t.city).where(sql`online`),
    index('drivers_verified').on(t.city).where(sql`verified`),
    index('drivers_inviter').on(t.invited_by),
  ],
);

export type Driver = typeof drivers.$inferSelect;

/** A driver's part in the programme for the first drivers: for some weeks every ride earns a least amount. */
export const founders = sqliteTable(
  'founders',
  {
    account_sub: accountRef().primaryKey(),
    status: text({ enum: ['pendente', 'ativo', 'encerrado', 'recusado'] })
      .notNull()
      .default('pendente'),
    /** What new drivers bring from them. */
    code: text().notNull().unique(),
    place: integer().unique(),
    /** Where they want to drive, as typed. */
    city: text().notNull().default(''),
    /** Where the central pays to; empty for the key that passengers pay to. */
    pix_key: text().notNull().default(''),
    created_at: createdAt(),
    started_at: integer(),
    ends_at: integer(),
  },
  (t) => [index('founders_running').on(t.ends_at).where(sql`status = 'ativo'`)],
);

export type Founder = typeof founders.$inferSelect;

/** The central has paid what the rides of a week fell short of. */
export const founderPayments = sqliteTable(
  'founder_payments',
  {
    account_sub: accountRef(),
    /** Its Monday, 0:00 in Brasília. */
    week: integer().notNull(),
    paid_at: createdAt(),
  },
  (t) => [primaryKey({ columns: [t.account_sub, t.week] })],
);
