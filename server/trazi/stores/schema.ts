import { index, integer, real, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { optionalAccountRef } from '../../accounts/schema';
import { bool, createdAt, serialId } from '../../core/columns';
import { media } from '../../media/schema';

/** A shop that delivers. Customers see it while its owner's registration is "ativo". */
export const partnerStores = sqliteTable(
  'partner_stores',
  {
    id: serialId(),
    /** Null once the account is gone: the store then stands in its orders alone. */
    owner_sub: optionalAccountRef().unique(),
    /** Its public address, /loja/<slug>. */
    slug: text().notNull().unique(),
    nome: text().notNull(),
    /** The central has released it without having seen this name. */
    renamed: bool(),
    categoria: text().notNull(),
    city: text().notNull(),
    endereco: text().notNull().default(''),
    lat: real().notNull(),
    lng: real().notNull(),
    /** What a delivery adds; 0 when the store pays for it. */
    frete_cents: integer().notNull().default(0),
    eta_min: integer().notNull().default(30),
    eta_max: integer().notNull().default(50),
    /** Never sent to customers by itself, only within a code that pays. */
    pix_key: text().notNull().default(''),
    pix_name: text().notNull().default(''),
    photo: text().references(() => media.key, { onDelete: 'set null' }),
    created_at: createdAt(),
  },
  (t) => [index('partner_stores_city').on(t.city), index('partner_stores_photo').on(t.photo)],
);

export type PartnerStore = typeof partnerStores.$inferSelect;

/** Something on a store's menu. */
export const partnerProducts = sqliteTable(
  'partner_products',
  {
    id: serialId(),
    store_id: integer()
      .notNull()
      .references(() => partnerStores.id, { onDelete: 'cascade' }),
    nome: text().notNull(),
    preco_cents: integer().notNull(),
    categoria: text().notNull().default(''),
    descricao: text().notNull().default(''),
    photo: text().references(() => media.key, { onDelete: 'set null' }),
    /** Paused products are on the menu of nobody but the store. */
    active: bool(true),
  },
  (t) => [index('partner_products_store').on(t.store_id), index('partner_products_photo').on(t.photo)],
);

export type PartnerProduct = typeof partnerProducts.$inferSelect;
