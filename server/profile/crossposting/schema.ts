import { sql } from 'drizzle-orm';
import { index, integer, primaryKey, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import type { Estrategia, TrAlvo, TrCredencial } from '../../../client/profile/records';
import { accountRef } from '../../accounts/schema';
import { bool, createdAt, serialId } from '../../core/columns';
import { posts } from '../../feed/schema';
import { media } from '../../media/schema';

/** An outside channel or account of a member, to which publications go. */
export const outsideChannels = sqliteTable(
  'outside_channels',
  {
    id: serialId(),
    account_sub: accountRef(),
    platform: text({ enum: ['telegram', 'mastodon'] }).notNull(),
    /** The network's own id for it. */
    external_id: text().notNull(),
    name: text().notNull(),
    /** Without the "@"; empty for a private channel. */
    username: text().notNull().default(''),
    /** False until it is reconnected: the network has refused it, or its credential is gone. */
    active: bool(true),
    /** Published to by the member's own bot or token, and not by the server's bot. */
    own_credential: bool(),
    /** How long a post may be there; null for the network's usual limit. */
    text_limit: integer(),
    error: text().notNull().default(''),
    created_at: createdAt(),
  },
  (t) => [uniqueIndex('outside_channels_external').on(t.account_sub, t.platform, t.external_id)],
);

export type OutsideChannel = typeof outsideChannels.$inferSelect;

/** What lets the server publish on a network in a member's name. */
export const networkCredentials = sqliteTable(
  'network_credentials',
  {
    account_sub: accountRef(),
    platform: text({ enum: ['telegram', 'mastodon'] }).notNull(),
    /** Enciphered by `sealSecret`. */
    secret: text().notNull(),
    /** All that anybody sees of the secret. */
    preview: text().notNull(),
    method: text({ enum: ['oauth', 'token'] }).notNull(),
    username: text().notNull().default(''),
    name: text().notNull().default(''),
    external_id: text().notNull().default(''),
    status: text().$type<TrCredencial['status']>().notNull().default('nao_testada'),
    expires_at: integer(),
    validated_at: integer(),
    error: text().notNull().default(''),
  },
  (t) => [primaryKey({ columns: [t.account_sub, t.platform] })],
);

/** Something published through the cross-posting channel, or that will be. */
export const crossposts = sqliteTable(
  'crossposts',
  {
    id: serialId(),
    account_sub: accountRef(),
    body: text().notNull(),
    strategy: text().$type<Estrategia>().notNull(),
    media_type: text({ enum: ['image', 'video'] }),
    /** Its photo or clip; null also once the file has been deleted. */
    media_key: text().references(() => media.key, { onDelete: 'set null' }),
    /** Of text, file and chosen time: what is published again by mistake has the same. */
    digest: text().notNull(),
    /** When it goes out. */
    send_at: integer().notNull(),
    created_at: createdAt(),
  },
  (t) => [index('crossposts_account').on(t.account_sub, t.digest), index('crossposts_media').on(t.media_key)],
);

export type Crosspost = typeof crossposts.$inferSelect;

/** One place that a cross-post goes to: the city's feed, or an outside channel. */
export const crosspostTargets = sqliteTable(
  'crosspost_targets',
  {
    id: serialId(),
    crosspost_id: integer()
      .notNull()
      .references(() => crossposts.id, { onDelete: 'cascade' }),
    platform: text({ enum: ['praca', 'telegram', 'mastodon'] }).notNull(),
    /** Null for the city's feed, and once the channel is disconnected. */
    channel_id: integer().references(() => outsideChannels.id, { onDelete: 'set null' }),
    /** The channel's, as it was then. */
    name: text().notNull(),
    status: text().$type<TrAlvo['status']>().notNull().default('pendente'),
    error: text().notNull().default(''),
    /** How many posts of a sequence are out: a resend goes on after them. */
    parts_sent: integer().notNull().default(0),
    /** The network's id of the last one, which the next one answers. */
    last_external_id: text().notNull().default(''),
    /** What it became in the city's feed. */
    post_id: integer().references(() => posts.id, { onDelete: 'set null' }),
  },
  (t) => [
    index('crosspost_targets_crosspost').on(t.crosspost_id),
    index('crosspost_targets_channel').on(t.channel_id),
    index('crosspost_targets_post').on(t.post_id),
    index('crosspost_targets_open').on(t.status).where(sql`status in ('pendente', 'publicando')`),
  ],
);

export type CrosspostTarget = typeof crosspostTargets.$inferSelect;

/** Written as the partial index has it, or SQLite would not use it. */
export const isOpenTarget = sql`${crosspostTargets.status} in ('pendente', 'publicando')`;

/** A public RSS or Atom feed whose items come into the city's feed. */
export const feedSources = sqliteTable(
  'feed_sources',
  {
    id: serialId(),
    account_sub: accountRef(),
    url: text().notNull(),
    name: text().notNull().default(''),
    /** False once it was removed. The row stays, so that its items are not imported again if it comes back. */
    active: bool(true),
    /** What the last reply carried for the next conditional request. */
    etag: text().notNull().default(''),
    last_modified: text().notNull().default(''),
    imported_count: integer().notNull().default(0),
    error: text().notNull().default(''),
    last_read_at: integer(),
    next_read_at: integer().notNull(),
    /** Null for those from before this was kept. */
    connected_at: integer(),
  },
  (t) => [uniqueIndex('feed_sources_url').on(t.account_sub, t.url), index('feed_sources_due').on(t.next_read_at).where(sql`active`)],
);

export type FeedSource = typeof feedSources.$inferSelect;

/** Also written as the index has it. */
export const isConnectedSource = sql`${feedSources.active}`;

/** An item that was seen in a feed, so that it comes in once. */
export const feedItems = sqliteTable(
  'feed_items',
  {
    source_id: integer()
      .notNull()
      .references(() => feedSources.id, { onDelete: 'cascade' }),
    /** Digest of what identifies the item in its feed. */
    key: text().notNull(),
    /** Digest of its text, by which a correction is noticed. */
    content: text().notNull(),
    /** Null for what was too old to come in, and for a post that was deleted. */
    post_id: integer().references(() => posts.id, { onDelete: 'set null' }),
  },
  (t) => [primaryKey({ columns: [t.source_id, t.key] }), index('feed_items_post').on(t.post_id)],
);
