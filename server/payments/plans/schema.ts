import { index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { accountRef } from '../../accounts/schema';
import { bool, createdAt } from '../../core/columns';

/** What can be subscribed to, as the staff described it. The entry plan's prices are in the price table, not here. */
export const plans = sqliteTable('plans', {
  code: text().primaryKey(),
  name: text().notNull(),
  audience: text({ enum: ['todos', 'motorista', 'entregador', 'comercio', 'profissional'] }).notNull(),
  price_cents: integer().notNull(),
  days: integer().notNull(),
  annual_cents: integer().notNull(),
  annual_days: integer().notNull(),
  sort: integer().notNull(),
  /** Open to new subscribers. */
  active: bool(true),
  entitlements: text({ mode: 'json' }).$type<Record<string, unknown>>().notNull(),
});

/** Paid badges that have ended, or that the staff suspended. A running subscription is the badge itself: while it is there, its row here is void. */
export const endedSubscriptions = sqliteTable(
  'ended_subscriptions',
  {
    account_sub: accountRef().primaryKey(),
    /** Null for a badge without an end. */
    paid_until: integer(),
    suspended: bool(),
    ended_at: createdAt(),
  },
  (t) => [index('ended_subscriptions_ended').on(t.ended_at)],
);
