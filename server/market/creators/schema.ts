import { inArray } from 'drizzle-orm';
import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import type { HireStatus, Service } from '../../../client/market/creators/records';
import { accountRef, keepName, nameThen, optionalAccountRef } from '../../accounts/schema';
import { createdAt, serialId } from '../../core/columns';
import { searchIndex } from '../../core/search';
import { posts } from '../../feed/schema';
import { media } from '../../media/schema';

/** Somebody who makes short videos for businesses. Amounts here are whole reais. */
export const creators = sqliteTable(
  'creators',
  {
    id: serialId(),
    account_sub: accountRef(),
    nome: text().notNull(),
    handle: text().notNull().default(''),
    /** The name of a city, which need not be one of the network's. */
    cidade: text().notNull(),
    uf: text().notNull(),
    categorias: text({ mode: 'json' }).$type<string[]>().notNull(),
    seguidores: integer().notNull(),
    media_views: integer().notNull(),
    preco_producao: integer().notNull(),
    preco_campanha: integer().notNull(),
    bio: text().notNull(),
  },
  (t) => [uniqueIndex('creators_account').on(t.account_sub), index('creators_city').on(t.cidade), index('creators_handle').on(t.handle)],
);

export type Creator = typeof creators.$inferSelect;

export const creatorSearch = searchIndex('creator_search', [creators.nome, creators.handle, creators.cidade, creators.categorias]);

/** A business looks for somebody to make a video. */
export const opportunities = sqliteTable(
  'opportunities',
  {
    id: serialId(),
    owner_sub: accountRef(),
    negocio: text().notNull(),
    titulo: text().notNull(),
    descricao: text().notNull(),
    cidade: text().notNull(),
    uf: text().notNull(),
    categoria: text().notNull(),
    valor: integer().notNull(),
    servico: text().$type<Service>().notNull(),
    status: text({ enum: ['aberta', 'encerrada'] })
      .notNull()
      .default('aberta'),
    created_at: createdAt(),
  },
  (t) => [
    index('opportunities_owner').on(t.owner_sub),
    index('opportunities_status').on(t.status),
    index('opportunities_city').on(t.status, t.cidade),
  ],
);

export type Opportunity = typeof opportunities.$inferSelect;

export const opportunitySearch = searchIndex('opportunity_search', [
  opportunities.negocio,
  opportunities.titulo,
  opportunities.descricao,
  opportunities.cidade,
  opportunities.categoria,
]);

/** Somebody wants to make the video of an opportunity. */
export const applications = sqliteTable(
  'applications',
  {
    id: serialId(),
    opportunity_id: integer()
      .notNull()
      .references(() => opportunities.id, { onDelete: 'cascade' }),
    account_sub: accountRef(),
    message: text().notNull(),
    created_at: createdAt(),
  },
  (t) => [uniqueIndex('applications_once').on(t.opportunity_id, t.account_sub), index('applications_account').on(t.account_sub)],
);

/** One creator makes one video for one business. It outlives the account of each side: it is paid work, and part of a portfolio. */
export const hires = sqliteTable(
  'hires',
  {
    id: serialId(),
    creator_sub: optionalAccountRef(),
    client_sub: optionalAccountRef(),
    creator_then: nameThen(),
    client_then: nameThen(),
    /** Null for a creator who was hired from their profile. */
    opportunity_id: integer().references(() => opportunities.id, { onDelete: 'set null' }),
    servico: text().$type<Service>().notNull(),
    negocio: text().notNull(),
    brief: text().notNull().default(''),
    valor: integer().notNull(),
    status: text().$type<HireStatus>().notNull().default('aguardando'),
    /** The delivered video. */
    delivery_key: text().references(() => media.key, { onDelete: 'set null' }),
    /** What the client wants changed. */
    ajuste: text().notNull().default(''),
    /** The post of the published video. */
    post_id: integer().references(() => posts.id, { onDelete: 'set null' }),
    created_at: createdAt(),
    /** When it last changed: for one that is done, its end. */
    updated_at: createdAt().$onUpdateFn(Date.now),
  },
  (t) => [
    index('hires_creator').on(t.creator_sub),
    index('hires_client').on(t.client_sub),
    index('hires_opportunity').on(t.opportunity_id),
    index('hires_delivery').on(t.delivery_key),
    index('hires_post').on(t.post_id),
  ],
);

export type Hire = typeof hires.$inferSelect;

const creatorName = 'coalesce((SELECT nome FROM "creators" WHERE account_sub = accounts.id), name)';
export const creatorThen = keepName(hires.creator_then, hires.creator_sub, { name: creatorName });
export const clientThen = keepName(hires.client_then, hires.client_sub);

/** Somebody still has something to do. */
export const RUNNING: HireStatus[] = ['aguardando', 'aceita', 'entregue', 'ajuste'];
export const isRunning = inArray(hires.status, RUNNING);
