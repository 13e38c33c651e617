import { sql } from 'drizzle-orm';
import { check, index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import type { Boost, MarketCard } from '../../client/feed/records';
import type { MarketItem } from '../../client/market/records';
import { accountRef } from '../accounts/schema';
import { bool, createdAt, serialId } from '../core/columns';
import { media } from '../media/schema';

/** Something for sale. */
export const listings = sqliteTable(
  'listings',
  {
    id: serialId(),
    seller_sub: accountRef(),
    title: text().notNull(),
    body: text().notNull(),
    city: text().notNull(),
    category: text().notNull(),
    condition: text().$type<MarketItem['condition']>().notNull(),
    price_cents: integer().notNull(),
    status: text().$type<MarketItem['status']>().notNull().default('ativo'),
    /** The main photo. */
    image_r2_key: text().references(() => media.key, { onDelete: 'set null' }),
    views: integer().notNull().default(0),
    boosted: bool(),
    /** The partner channel that sells it. */
    canal: text({ mode: 'json' }).$type<NonNullable<MarketCard['canal']>>(),
    created_at: createdAt(),
    /** When it leaves the market by itself. */
    ends_at: integer().notNull(),
  },
  (t) => [
    index('listings_status').on(t.status),
    index('listings_status_city').on(t.status, t.city),
    index('listings_seller').on(t.seller_sub),
    index('listings_image').on(t.image_r2_key),
    check('listings_price', sql`price_cents >= 0`),
  ],
);

export type Listing = typeof listings.$inferSelect;

/** Somebody paid for more people to see a thing of theirs: until `ends_at`, or until enough have seen it. */
export const boosts = sqliteTable(
  'boosts',
  {
    id: serialId(),
    owner_sub: accountRef(),
    kind: text().$type<Boost['kind']>().notNull(),
    /** The person for "professional", else the number of the thing. */
    ref_id: text().notNull(),
    title: text().notNull(),
    views: integer().notNull().default(0),
    target_views: integer().notNull(),
    ends_at: integer().notNull(),
  },
  (t) => [index('boosts_ends').on(t.ends_at), index('boosts_owner').on(t.owner_sub)],
);
