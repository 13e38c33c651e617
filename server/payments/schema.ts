import { and, eq, sql } from 'drizzle-orm';
import { check, index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { optionalAccountRef } from '../accounts/schema';
import { bool, createdAt } from '../core/columns';
import type { PriceName } from './prices';

/** The prices and periods that the staff have changed. The others are in `prices.ts`. */
export const prices = sqliteTable('prices', { name: text().$type<PriceName>().primaryKey(), value: integer().notNull() });

/** Something that somebody owes the network or has paid to it. */
export const payments = sqliteTable(
  'payments',
  {
    id: text().primaryKey(),
    /** Null for a customer without an account, such as an advertiser, and once the account is deleted: the amount stays in the books. */
    payer_sub: optionalAccountRef(),
    kind: text({ enum: ['badge', 'boost', 'market', 'ads'] }).notNull(),
    amount_cents: integer().notNull(),
    /** What it is for, in words. */
    note: text().notNull(),
    /** What the feature needs to know once it is paid. */
    details: text({ mode: 'json' }).$type<Record<string, string | number>>().notNull().default({}),
    /** To be paid by copying it into a bank's app; null for what the staff registered. */
    pix_code: text(),
    created_at: createdAt(),
    paid_at: integer(),
    /** It buys nothing: another charge for the same thing was paid, or the thing was gone. If it is paid all the same, the money is owed back. */
    voided: bool(),
    /** When the staff gave it back. */
    refunded_at: integer(),
  },
  (t) => [
    index('payments_payer').on(t.payer_sub),
    index('payments_unpaid').on(t.created_at).where(sql`paid_at is null`),
    index('payments_paid').on(t.paid_at).where(sql`paid_at is not null`),
    check('payments_amount', sql`amount_cents >= 0`),
  ],
);

/** Paid, and kept. */
export const isIncome = sql`${payments.paid_at} is not null and not ${payments.voided}`;

export type Payment = typeof payments.$inferSelect;

const isSame = (detail: string, value: string | number | undefined) => sql`${payments.details} ->> ${detail} is ${value ?? null}`;

/** What the same person was charged for the same thing. */
export const isForSame = ({ payer_sub, kind, details }: Pick<Payment, 'kind' | 'details'> & { payer_sub: string }) =>
  and(eq(payments.payer_sub, payer_sub), eq(payments.kind, kind), isSame('kind', details.kind), isSame('ref_id', details.ref_id));
