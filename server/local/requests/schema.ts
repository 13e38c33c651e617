import { sql } from 'drizzle-orm';
import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import type { PedidoServico, PropostaServico } from '../../../client/local/records';
import { accountRef, keepName, nameThen, optionalAccountRef } from '../../accounts/schema';
import { conversations } from '../../conversations/schema';
import { createdAt, serialId } from '../../core/columns';
import { countRows } from '../../core/triggers';

/** Somebody looks for a professional. */
export const serviceRequests = sqliteTable(
  'service_requests',
  {
    id: serialId(),
    author_sub: accountRef(),
    category: text().$type<PedidoServico['category']>().notNull(),
    description: text().notNull(),
    /** What cities are compared by, as in `professionals`; "todas" without one. */
    city: text().notNull(),
    cityName: text().notNull(),
    neighborhood: text().notNull().default(''),
    urgency: text().$type<PedidoServico['urgency']>().notNull(),
    status: text().$type<PedidoServico['status']>().notNull().default('aberto'),
    proposal_count: integer().notNull().default(0),
    created_at: createdAt(),
  },
  (t) => [
    index('service_requests_author').on(t.author_sub),
    index('service_requests_open').on(t.status),
    index('service_requests_open_city').on(t.city, t.category).where(sql`status = 'aberto'`),
  ],
);

export type ServiceRequest = typeof serviceRequests.$inferSelect;

/** What a professional offers to do for a request; one for each of them. */
export const proposals = sqliteTable(
  'proposals',
  {
    id: serialId(),
    request_id: integer()
      .notNull()
      .references(() => serviceRequests.id, { onDelete: 'cascade' }),
    /** Null once the account is gone: the customer keeps what was accepted. */
    pro_sub: optionalAccountRef(),
    pro_then: nameThen(),
    /** 0 where the price is still to be agreed. */
    price_cents: integer().notNull().default(0),
    /** 0 without a deadline. */
    days: integer().notNull().default(0),
    message: text().notNull(),
    status: text().$type<PropostaServico['status']>().notNull().default('pendente'),
    /** Opened by the acceptance. */
    conversation_id: integer().references(() => conversations.id, { onDelete: 'set null' }),
    created_at: createdAt(),
  },
  (t) => [
    uniqueIndex('proposals_request').on(t.request_id, t.pro_sub),
    index('proposals_pro').on(t.pro_sub),
    index('proposals_conversation').on(t.conversation_id),
  ],
);

export const proposalCounter = countRows(serviceRequests.proposal_count, proposals.request_id);

const adName = 'coalesce((SELECT p.name FROM "professionals" p WHERE p.sub = accounts.id), name)';
export const proThen = keepName(proposals.pro_then, proposals.pro_sub, { name: adName });
