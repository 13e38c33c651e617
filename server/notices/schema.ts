import { sql } from 'drizzle-orm';
import { index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import type { NoticeKind, NotificationItem } from '../../common/notices';
import { accountRef, sessions } from '../accounts/schema';
import { createdAt, serialId } from '../core/columns';

/** An entry of somebody's bell: who did what, and where it leads. */
export const notices = sqliteTable(
  'notices',
  {
    id: serialId(),
    recipient_sub: accountRef(),
    actor_sub: accountRef(),
    kind: text().$type<NoticeKind>().notNull(),
    entity: text().$type<NotificationItem['entity']>().notNull().default(''),
    entity_id: integer(),
    /** An excerpt of what was written. */
    text: text().notNull().default(''),
    created_at: createdAt(),
    read_at: integer(),
  },
  (t) => [
    index('notices_recipient').on(t.recipient_sub),
    index('notices_tickets').on(t.recipient_sub).where(sql`entity = 'ticket'`),
    index('notices_unread').on(t.recipient_sub, t.entity, t.entity_id).where(sql`read_at is null`),
    index('notices_read').on(t.created_at).where(sql`read_at is not null`),
    index('notices_about').on(t.entity, t.entity_id),
    index('notices_actor').on(t.actor_sub, t.recipient_sub, t.kind, t.entity_id),
  ],
);

export type Notice = typeof notices.$inferSelect;

/** Which pushes somebody wants, and when. Without a row: all of them, always. */
export const noticeChoices = sqliteTable('notice_choices', {
  account_sub: accountRef().primaryKey(),
  muted_groups: text({ mode: 'json' }).$type<string[]>().notNull(),
  /** Minutes after midnight; null without quiet hours. */
  quiet_from: integer(),
  quiet_to: integer(),
});

/** A browser that takes pushes for an account. It ends with that account's session on it. */
export const pushSubscriptions = sqliteTable(
  'push_subscriptions',
  {
    endpoint: text().primaryKey(),
    p256dh: text().notNull(),
    auth: text().notNull(),
    session_id: integer()
      .notNull()
      .references(() => sessions.id, { onDelete: 'cascade' }),
  },
  (t) => [index('push_subscriptions_session').on(t.session_id)],
);

/** How the pushes of one minute went. */
export const pushMinutes = sqliteTable('push_minutes', {
  /** Minutes since 1970. */
  minute: integer().primaryKey(),
  delivered: integer().notNull(),
  failed: integer().notNull(),
  /** For people who have no device that takes pushes. */
  without_device: integer().notNull(),
  /** Ride offers that reached no device. */
  offers_missed: integer().notNull(),
  last_error: text().notNull(),
  last_error_at: integer().notNull(),
});

/** The one VAPID pair that signs our pushes. */
export const pushKeys = sqliteTable('push_keys', { publicKey: text().primaryKey(), privateKey: text().notNull() });
