import { type SQLWrapper, sql } from 'drizzle-orm';
import { index, integer, primaryKey, real, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import type { StatusCorrida, VeiculoTrazi } from '../../../client/trazi/records';
import { accountRef, keepName, type NameThen, nameThen, optionalAccountRef } from '../../accounts/schema';
import { bool, createdAt, serialId } from '../../core/columns';

/** What a vehicle costs. A category without a row has the values in `fares.ts`. */
export const fares = sqliteTable('fares', {
  vehicle: text().$type<VeiculoTrazi>().primaryKey(),
  base_cents: integer().notNull(),
  km_cents: integer().notNull(),
  min_cents: integer().notNull(),
  embarque_km_cents: integer().notNull(),
  minimo_cents: integer().notNull(),
  embarque_gratis_m: integer().notNull(),
  corrida_ativa: bool(),
  entrega_ativa: bool(),
});

export const rides = sqliteTable(
  'rides',
  {
    id: serialId(),
    /** What people read. It opens nothing. */
    code: text().notNull().unique(),
    /** Null once the account is gone: what was driven stays with the driver. */
    client_sub: optionalAccountRef(),
    driver_sub: optionalAccountRef(),
    driver_then: nameThen<NameThen & { plate: string | null }>(),
    status: text().$type<StatusCorrida>().notNull(),
    vehicle: text().$type<VeiculoTrazi>().notNull(),
    from: text().notNull(),
    to: text().notNull(),
    origin_lat: real().notNull(),
    origin_lng: real().notNull(),
    destination_lat: real().notNull(),
    destination_lng: real().notNull(),
    city: text().notNull(),
    /** What the passenger confirmed for the way; nothing changes it. */
    price_cents: integer().notNull(),
    /** Added, as announced before, when the driver who accepts comes from far away. */
    pickup_cents: integer().notNull().default(0),
    distance_km: real().notNull(),
    duration_s: integer().notNull(),
    /** The boarding code, four digits. Only the passenger sees it. */
    pin: text().notNull(),
    /** Booked for then; null for a ride at once. */
    scheduled_at: integer(),
    /** Whose turn it is to accept, and until when. */
    offered_to: optionalAccountRef(),
    offer_expires_at: integer(),
    /** Where the driver was last, and when. */
    lat: real(),
    lng: real(),
    seen_at: integer(),
    created_at: createdAt(),
    /** When the drivers were first called. */
    searched_at: integer(),
    accepted_at: integer(),
    /** When the driver should be at the door, as their way was when they accepted; null where nobody knew it. */
    expected_at: integer(),
    arrived_at: integer(),
    started_at: integer(),
    ended_at: integer(),
    cancelled_by: text({ enum: ['passageiro', 'motorista', 'central'] }),
    cancel_reason: text().notNull().default(''),
    rating: integer(),
    rated_at: integer(),
    client_paid_at: integer(),
    driver_received_at: integer(),
    /** Opens the public page of the ride. */
    share_token: text().unique(),
  },
  (t) => [
    index('rides_client').on(t.client_sub, t.created_at),
    // These hold all that a driver's panel counts every few seconds.
    index('rides_driver').on(t.driver_sub, t.status, t.ended_at),
    index('rides_rated').on(t.driver_sub, t.client_sub, t.rated_at, t.rating).where(sql`rating is not null`),
    index('rides_offered').on(t.offered_to),
    index('rides_waiting').on(t.status, t.created_at).where(sql`status in ('agendada', 'procurando')`),
    index('rides_city').on(t.city, t.status).where(sql`status in ('aceita', 'chegou', 'em_viagem')`),
    // A driver carries one ride at a time, whoever else accepts at the same moment.
    uniqueIndex('rides_at_the_wheel').on(t.driver_sub).where(sql`status in ('aceita', 'chegou', 'em_viagem')`),
  ],
);

export type Ride = typeof rides.$inferSelect;

const plate = '(SELECT plate FROM "drivers" WHERE account_sub = accounts.id)';
export const driverThen = keepName(rides.driver_then, rides.driver_sub, { plate });

/** Whether a driver has nobody on board: a condition for queries on the drivers. */
export const isFree = (driver: SQLWrapper) =>
  sql`not exists (select 1 from ${rides} r where r.driver_sub = ${driver} and r.status in ('aceita', 'chegou', 'em_viagem'))`;

// SQLite uses an index of some rows only where a query repeats its condition.
export const isUnderWay = sql`${rides.status} in ('aceita', 'chegou', 'em_viagem')`;
const isWaitingAs = (status: StatusCorrida) => sql`(${rides.status} in ('agendada', 'procurando') and ${rides.status} = ${status})`;
export const isBooked = isWaitingAs('agendada');
export const isSearching = isWaitingAs('procurando');

/** Whether a driver is being asked for a ride: a condition for queries on the drivers. An offer that has lapsed is nobody's. */
export const hasOffer = (driver: SQLWrapper) =>
  sql`exists (select 1 from ${rides} r where r.offered_to = ${driver} and r.status = 'procurando' and r.offer_expires_at > ${Date.now()})`;

/** Who was asked to take a ride, and how often the search went round when they were. */
export const rideOffers = sqliteTable(
  'ride_offers',
  {
    ride_id: integer()
      .notNull()
      .references(() => rides.id, { onDelete: 'cascade' }),
    driver_sub: accountRef(),
    round: integer().notNull(),
    offered_at: createdAt(),
  },
  (t) => [primaryKey({ columns: [t.ride_id, t.driver_sub] }), index('ride_offers_driver').on(t.driver_sub)],
);

/** Somebody let the other side wait in vain. Counts for ninety days. */
export const trustPoints = sqliteTable(
  'trust_points',
  {
    id: serialId(),
    account_sub: accountRef(),
    role: text({ enum: ['passageiro', 'motorista'] }).notNull(),
    points: integer().notNull(),
    reason: text().notNull(),
    created_at: createdAt(),
  },
  (t) => [index('trust_points_account').on(t.account_sub, t.role, t.created_at)],
);
