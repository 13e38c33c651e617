import { sql } from 'drizzle-orm';
import { index, integer, primaryKey, real, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import type { PagamentoPedido, StatusPedido, VeiculoEntrega } from '../../../client/trazi/records';
import { accountRef, keepName, nameThen, optionalAccountRef } from '../../accounts/schema';
import { bool, createdAt, serialId } from '../../core/columns';
import { keepAsOf } from '../../core/triggers';
import { partnerStores } from '../stores/schema';

/** A line of an order: it keeps the name and the price of its day. */
export interface OrderLine {
  id: number;
  nome: string;
  qtd: number;
  preco_cents: number;
}

/** Somebody ordered from a partner store, in the app or, without an account, on the store's page. */
export const deliveries = sqliteTable(
  'deliveries',
  {
    id: serialId(),
    /** What people read. It opens nothing by itself. */
    code: text().notNull().unique(),
    /** Opens the order to whoever placed it without an account. */
    token: text().unique(),
    store_id: integer()
      .notNull()
      .references(() => partnerStores.id, { onDelete: 'cascade' }),
    /** The store's, when it was placed. */
    city: text().notNull(),
    client_sub: optionalAccountRef(),
    courier_sub: optionalAccountRef(),
    store_then: text(),
    courier_then: nameThen(),
    status: text().$type<StatusPedido>().notNull().default('novo'),
    nome: text().notNull(),
    telefone: text().notNull().default(''),
    endereco: text().notNull(),
    lat: real().notNull(),
    lng: real().notNull(),
    lines: text({ mode: 'json' }).$type<OrderLine[]>().notNull(),
    notes: text().notNull().default(''),
    payment: text().$type<PagamentoPedido>().notNull(),
    /** What the customer confirmed: the lines and the delivery. Nothing changes them. */
    items_cents: integer().notNull(),
    delivery_cents: integer().notNull(),
    /** What the courier gets, by the vehicle that the store chose. The store pays what the customer does not. */
    courier_cents: integer().notNull().default(0),
    /** The part of it for a long way to the store. */
    pickup_cents: integer().notNull().default(0),
    vehicle: text().$type<VeiculoEntrega>().notNull(),
    distance_km: real().notNull(),
    scheduled_at: integer(),
    /** Until when the store should accept, and when the central was told that it had not. */
    store_deadline_at: integer(),
    store_late_at: integer(),
    /** Couriers are called in waves. */
    courier_requested_at: integer(),
    offer_wave: integer().notNull().default(0),
    next_wave_at: integer(),
    /** The last wave found nobody new. */
    none_free: bool(),
    courier_lat: real(),
    courier_lng: real(),
    store_reply: text().notNull().default(''),
    cancel_reason: text().notNull().default(''),
    rating: integer(),
    rated_at: integer(),
    created_at: createdAt(),
    accepted_at: integer(),
    delivered_at: integer(),
    ended_at: integer(),
  },
  (t) => [
    index('deliveries_store').on(t.store_id, t.created_at),
    index('deliveries_client').on(t.client_sub, t.created_at),
    index('deliveries_courier').on(t.courier_sub, t.created_at),
    // These hold all that a courier's panel counts every few seconds.
    index('deliveries_record').on(t.courier_sub, t.status),
    index('deliveries_rated').on(t.courier_sub, t.client_sub, t.rated_at, t.rating).where(sql`rating is not null`),
    index('deliveries_earned').on(t.courier_sub, t.delivered_at),
    index('deliveries_store_open').on(t.store_id, t.created_at).where(sql`status not in ('confirmado', 'cancelado')`),
    index('deliveries_open').on(t.status, t.created_at).where(sql`status not in ('confirmado', 'cancelado')`),
    index('deliveries_waiting').on(t.city, t.created_at).where(sql`status in ('aceito', 'preparando')`),
    // A courier carries one order at a time, whoever else accepts at the same moment.
    uniqueIndex('deliveries_at_hand').on(t.courier_sub).where(sql`status in ('a_caminho', 'saiu')`),
  ],
);

/** SQLite uses an index of some rows only where a query repeats its condition. */
export const isOpen = sql`${deliveries.status} not in ('confirmado', 'cancelado')`;
export const wantsCourier = sql`${deliveries.status} in ('aceito', 'preparando')`;

export type Delivery = typeof deliveries.$inferSelect;

export const storeThen = keepAsOf(deliveries.store_then, deliveries.store_id, partnerStores, 'nome');
export const courierThen = keepName(deliveries.courier_then, deliveries.courier_sub);

/** Which couriers were called for an order that still waits for one, and when they last were; and who never came for it. */
export const courierCalls = sqliteTable(
  'courier_calls',
  {
    delivery_id: integer()
      .notNull()
      .references(() => deliveries.id, { onDelete: 'cascade' }),
    courier_sub: accountRef(),
    wave: integer().notNull(),
    called_at: createdAt(),
    /** They had accepted it and let it wait: without them, it goes to others first. */
    never_came: bool(),
  },
  (t) => [primaryKey({ columns: [t.delivery_id, t.courier_sub] }), index('courier_calls_courier').on(t.courier_sub)],
);
