import { sql } from 'drizzle-orm';
import { check, index, integer, primaryKey, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import type { Boost, MarketCard } from '../../client/feed/records';
import type { MarketItem } from '../../client/market/records';
import type { Ratings } from '../accounts/ratings';
import { accountRef, keepName, nameThen, optionalAccountRef } from '../accounts/schema';
import { bool, createdAt, serialId } from '../core/columns';
import { searchIndex } from '../core/search';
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
    /** What it costs for now; 0 for no promotion. */
    promo_cents: integer().notNull().default(0),
    /** Pieces left; null where the seller keeps no count. */
    stock: integer(),
    contact: text().notNull().default(''),
    pickup_address: text().notNull().default(''),
    status: text().$type<MarketItem['status']>().notNull().default('ativo'),
    /** The main photo. */
    image_r2_key: text().references(() => media.key, { onDelete: 'set null' }),
    /** Media keys of the further photos. They are deleted together with the listing, by `removeListing`. */
    photos: text({ mode: 'json' }).$type<string[]>().notNull().default([]),
    /** How it came on the air: free of charge, through the seller's badge, or as a paid highlight. */
    plan: text({ enum: ['free', 'selo', 'pago'] })
      .notNull()
      .default('free'),
    views: integer().notNull().default(0),
    boosted: bool(),
    /** The partner channel that sells it. */
    canal: text({ mode: 'json' }).$type<NonNullable<MarketCard['canal']>>(),
    created_at: createdAt(),
    /** When it leaves the market by itself. */
    ends_at: integer().notNull(),
    /** Set by a job once `ends_at` has passed, which keeps old listings out of the indexes of the market. */
    expired: bool(),
    /** What it costs today. */
    sale_cents: integer().generatedAlwaysAs(
      sql`case when promo_cents > 0 and promo_cents < price_cents then promo_cents else price_cents end`,
    ),
    /** What was paid for comes first: a highlight, then the listings of sellers with a badge. */
    priority: integer().generatedAlwaysAs(sql`case when boosted or plan = 'pago' then 2 when plan = 'selo' then 1 else 0 end`),
  },
  // An index ends in the row's id. Each order has one for the country and one for a city, and the categories have their own.
  (t) => [
    index('listings_live').on(t.priority).where(sql`status = 'ativo' and not expired`),
    index('listings_live_city').on(t.city, t.priority).where(sql`status = 'ativo' and not expired`),
    index('listings_live_category').on(t.category, t.priority).where(sql`status = 'ativo' and not expired`),
    index('listings_live_category_city').on(t.category, t.city, t.priority).where(sql`status = 'ativo' and not expired`),
    index('listings_live_price').on(t.sale_cents).where(sql`status = 'ativo' and not expired`),
    index('listings_live_price_city').on(t.city, t.sale_cents).where(sql`status = 'ativo' and not expired`),
    index('listings_ends').on(t.ends_at).where(sql`not expired`),
    index('listings_boosted').on(t.boosted).where(sql`boosted`),
    index('listings_pending').on(t.created_at).where(sql`status = 'pendente'`),
    index('listings_seller').on(t.seller_sub),
    index('listings_image').on(t.image_r2_key),
    check('listings_price', sql`price_cents >= 0`),
    check('listings_stock', sql`stock >= 0`),
  ],
);

export type Listing = typeof listings.$inferSelect;

export const listingSearch = searchIndex('listing_search', [listings.title, listings.body, listings.category]);

const listingRef = () =>
  integer()
    .notNull()
    .references(() => listings.id, { onDelete: 'cascade' });

export const favouriteListings = sqliteTable(
  'favourite_listings',
  { account_sub: accountRef(), listing_id: listingRef(), created_at: createdAt() },
  (t) => [primaryKey({ columns: [t.account_sub, t.listing_id] }), index('favourite_listings_listing').on(t.listing_id)],
);

/** The shop that a seller may open. Selling works without one. */
export const stores = sqliteTable('stores', {
  owner_sub: accountRef().primaryKey(),
  nome: text().notNull(),
  descricao: text().notNull().default(''),
  /** A slug, or "todas". */
  cidade: text().notNull().default('todas'),
  contato: text().notNull().default(''),
  aberta: bool(true),
});

/** Somebody bought a listing. The order keeps what it says when the listing goes, or the account of one side. */
export const orders = sqliteTable(
  'orders',
  {
    id: serialId(),
    /** No foreign key: the number outlives the listing. */
    market_id: integer().notNull(),
    title: text().notNull(),
    /** What else the listing said on that day; null for orders from before this was kept. */
    condition: text().$type<MarketItem['condition']>(),
    body: text().notNull().default(''),
    image_r2_key: text().references(() => media.key, { onDelete: 'set null' }),
    seller_sub: optionalAccountRef(),
    buyer_sub: optionalAccountRef(),
    seller_then: nameThen(),
    buyer_then: nameThen(),
    price_cents: integer().notNull(),
    /** Whether it took a piece of a counted stock, which a cancellation gives back. */
    took_stock: bool(),
    status: text({ enum: ['pendente', 'confirmado', 'entregue', 'cancelado'] })
      .notNull()
      .default('pendente'),
    /** How the buyer found the deal, 1 to 5. */
    rating: integer(),
    created_at: createdAt(),
    updated_at: createdAt(),
  },
  (t) => [
    index('orders_seller').on(t.seller_sub, t.updated_at),
    index('orders_buyer').on(t.buyer_sub, t.updated_at),
    index('orders_image').on(t.image_r2_key),
    index('orders_listing').on(t.market_id, t.buyer_sub),
    index('orders_sold').on(t.seller_sub).where(sql`status = 'entregue'`),
    // One open order for each buyer and thing, however often the button is tapped.
    uniqueIndex('orders_open').on(t.market_id, t.buyer_sub).where(sql`status in ('pendente', 'confirmado')`),
  ],
);

export type Order = typeof orders.$inferSelect;

export const sellerThen = keepName(orders.seller_then, orders.seller_sub);
export const buyerThen = keepName(orders.buyer_then, orders.buyer_sub);

/** What one member thinks of another as a seller. */
export const sellerReviews = sqliteTable(
  'seller_reviews',
  {
    author_sub: accountRef(),
    seller_sub: accountRef(),
    rating: integer().notNull(),
    comment: text().notNull().default(''),
    created_at: createdAt(),
  },
  (t) => [primaryKey({ columns: [t.author_sub, t.seller_sub] }), index('seller_reviews_seller').on(t.seller_sub, t.author_sub, t.rating)],
);

/** A seller reads on each order who gave how many, so these count at once. */
export const sellerRatings: Ratings = {
  rating: sellerReviews.rating,
  by: sellerReviews.author_sub,
  about: sellerReviews.seller_sub,
};

/** Somebody paid for more people to see a thing of theirs: until `ends_at`, or until enough have seen it. */
export const boosts = sqliteTable(
  'boosts',
  {
    id: serialId(),
    owner_sub: accountRef(),
    kind: text().$type<Boost['kind']>().notNull(),
    /** The person for "professional", else the number of the thing. */
    ref_id: text().notNull(),
    views: integer().notNull().default(0),
    target_views: integer().notNull(),
    ends_at: integer().notNull(),
  },
  (t) => [index('boosts_ends').on(t.ends_at), index('boosts_owner').on(t.owner_sub), index('boosts_thing').on(t.kind, t.ref_id)],
);
