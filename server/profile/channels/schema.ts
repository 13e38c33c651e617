import { sql } from 'drizzle-orm';
import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import type { DistFonte } from '../../../client/profile/records';
import { accountRef } from '../../accounts/schema';
import { bool, createdAt, serialId } from '../../core/columns';
import { posts } from '../../feed/schema';

/** A member's Telegram channel whose posts come into the city's feed. */
export const partnerChannels = sqliteTable(
  'partner_channels',
  {
    id: serialId(),
    account_sub: accountRef(),
    /** Without the "@" and in lower case; empty for a private channel. */
    username: text().notNull(),
    /** Telegram's id, known once the code was found in the channel. */
    chat_id: integer(),
    name: text().notNull(),
    status: text().$type<DistFonte['status']>().notNull().default('pending'),
    /** What the owner publishes in the channel to prove that it is theirs. */
    code: text().unique(),
    texts: bool(true),
    photos: bool(true),
    videos: bool(true),
    links: bool(true),
    review: bool(),
    created_at: createdAt(),
  },
  (t) => [
    index('partner_channels_account').on(t.account_sub),
    // One member speaks for a channel, or its posts would come in twice.
    uniqueIndex('partner_channels_chat').on(t.chat_id).where(sql`status in ('active', 'paused')`),
  ],
);

export type PartnerChannel = typeof partnerChannels.$inferSelect;

/** Written as the partial index has it, or SQLite would not use it. */
export const isConnectedChannel = sql`${partnerChannels.status} in ('active', 'paused')`;

/** A photo or video as Telegram names it; it is fetched when the post is published. */
export interface TelegramFile {
  kind: 'photo' | 'video';
  file_id: string;
}

/** A post of a partner channel. */
export const partnerPosts = sqliteTable(
  'partner_posts',
  {
    id: serialId(),
    channel_id: integer()
      .notNull()
      .references(() => partnerChannels.id, { onDelete: 'cascade' }),
    message_id: integer().notNull(),
    /** Shared by the messages that make up one album. */
    album_id: text(),
    body: text().notNull(),
    files: text({ mode: 'json' }).$type<TelegramFile[]>().notNull(),
    status: text({ enum: ['received', 'pending_review', 'published', 'rejected'] })
      .notNull()
      .default('received'),
    /** When the channel published it. */
    external_date: integer().notNull(),
    imported_at: createdAt(),
    /** What it became in the city's feed. */
    post_id: integer().references(() => posts.id, { onDelete: 'set null' }),
  },
  (t) => [
    uniqueIndex('partner_posts_message').on(t.channel_id, t.message_id),
    index('partner_posts_status').on(t.channel_id, t.status),
    index('partner_posts_received').on(t.imported_at).where(sql`status = 'received'`),
    index('partner_posts_post').on(t.post_id),
  ],
);

export type PartnerPost = typeof partnerPosts.$inferSelect;

/** Also written as the index has it. */
export const isReceivedPost = sql`${partnerPosts.status} = 'received'`;

/** How far each bot has read what Telegram keeps for it. */
export const botReadings = sqliteTable('bot_readings', { bot_id: integer().primaryKey(), next_update_id: integer().notNull() });
