import { sql } from 'drizzle-orm';
import { check, index, integer, primaryKey, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import type { Badge } from '../../client/shell/records';
import { bool, createdAt, serialId } from '../core/columns';
import { searchIndex } from '../core/search';

export const accounts = sqliteTable(
  'accounts',
  {
    /** The `sub` that names the person everywhere. */
    id: text().primaryKey(),
    name: text().notNull(),
    /** In lower case, without the "@". */
    username: text().notNull().unique(),
    picture: text(),
    /** The address of the wide picture above the profile. */
    cover: text(),
    badge: text().$type<Badge>(),
    /** When the paid badge ends; null for one without an end. */
    badge_until: integer(),
    /** The badge that the paid one hides, and that is back when it ends. */
    earned_badge: text().$type<Badge>(),
    bio: text().notNull().default(''),
    city: text().notNull(),
    state: text().notNull(),
    email: text().notNull().default(''),
    phone: text().notNull().default(''),
    /** E-mail and phone in the form in which they are compared (`loginKeys`); null when there is none. */
    email_key: text().unique(),
    phone_key: text().unique(),
    birthdate: text().notNull().default(''),
    gender: text().notNull().default(''),
    address: text().notNull().default(''),
    address_extra: text(),
    /** Made by `hashPassword`; empty when the account has none. */
    password: text().notNull().default(''),
    created_at: createdAt(),
    /** Suspended by the staff. */
    blocked: bool(),
    /** What a member of staff may do; null for everybody else. */
    permissions: text({ mode: 'json' }).$type<string[]>(),
    allowMediaDownload: bool(true),
    /** The network's own account: anybody can write to it. */
    official: bool(),
  },
  (t) => [
    index('accounts_city').on(t.city, t.created_at),
    index('accounts_official').on(t.official),
    index('accounts_badge_until').on(t.badge_until).where(sql`badge_until is not null`),
  ],
);

export const accountSearch = searchIndex('account_search', [accounts.name, accounts.username]);

export type Account = typeof accounts.$inferSelect;

/** The account that a row belongs to: the row is deleted with it. */
export const accountRef = () =>
  text()
    .notNull()
    .references(() => accounts.id, { onDelete: 'cascade' });

/** An account that a row may name, and that the row outlives. */
export const optionalAccountRef = () => text().references(() => accounts.id, { onDelete: 'set null' });

/** A browser on which somebody is signed in. */
export const devices = sqliteTable(
  'devices',
  {
    id: serialId(),
    /** Digest of the secret in the browser's cookie: who reads the database cannot sign in with it. */
    secret_digest: text().notNull().unique(),
    /** When the cookie was set. */
    signed_in_at: createdAt(),
  },
  (t) => [index('devices_signed_in').on(t.signed_in_at)],
);

/** An account that is signed in on a device. */
export const sessions = sqliteTable(
  'sessions',
  {
    id: serialId(),
    device_id: integer()
      .notNull()
      .references(() => devices.id, { onDelete: 'cascade' }),
    account_sub: accountRef(),
    /** The one that the device's requests speak for. */
    current: bool(),
  },
  (t) => [uniqueIndex('sessions_device').on(t.device_id, t.account_sub), index('sessions_account').on(t.account_sub)],
);

/** A link that sets a new password once. */
export const resetLinks = sqliteTable(
  'reset_links',
  { token_digest: text().primaryKey(), account_sub: accountRef(), expires_at: integer().notNull() },
  (t) => [index('reset_links_account').on(t.account_sub)],
);

export const follows = sqliteTable('follows', { follower_sub: accountRef(), followed_sub: accountRef(), created_at: createdAt() }, (t) => [
  primaryKey({ columns: [t.follower_sub, t.followed_sub] }),
  // Each ends in the row's id, so it lists the follows by age.
  index('follows_follower').on(t.follower_sub),
  index('follows_followed').on(t.followed_sub),
  check('follows_other', sql`follower_sub <> followed_sub`),
]);

export const blocks = sqliteTable('blocks', { blocker_sub: accountRef(), blocked_sub: accountRef(), created_at: createdAt() }, (t) => [
  primaryKey({ columns: [t.blocker_sub, t.blocked_sub] }),
  index('blocks_blocked').on(t.blocked_sub, t.blocker_sub),
]);

/** Whose posts somebody does not want to see. The other person never learns of it. */
export const mutes = sqliteTable('mutes', { muter_sub: accountRef(), muted_sub: accountRef(), created_at: createdAt() }, (t) => [
  primaryKey({ columns: [t.muter_sub, t.muted_sub] }),
  index('mutes_muted').on(t.muted_sub),
]);

/** How often somebody has published something on the last day that they did, for the daily limits. */
export const dailyUses = sqliteTable(
  'daily_uses',
  {
    account_sub: accountRef(),
    action: text({ enum: ['post', 'clip'] }).notNull(),
    /** In Brazil: "2026-12-26". */
    day: text().notNull(),
    used: integer().notNull(),
  },
  (t) => [primaryKey({ columns: [t.account_sub, t.action] })],
);

/** How somebody found the app, and with what. */
const arrivalColumns = () => ({
  created_at: createdAt(),
  path: text().notNull(),
  /** Random id of the browser. */
  vid: text().notNull(),
  referrer: text().notNull(),
  utm_source: text(),
  utm_medium: text(),
  utm_campaign: text(),
  device: text({ enum: ['mobile', 'tablet', 'desktop'] }).notNull(),
  browser: text().notNull(),
  system: text().notNull(),
});

/** One view of one page. */
export const visits = sqliteTable(
  'visits',
  {
    id: serialId(),
    account_sub: optionalAccountRef(),
    /** Random id of the tab. */
    sid: text().notNull(),
    ...arrivalColumns(),
  },
  (t) => [index('visits_created').on(t.created_at), index('visits_account').on(t.account_sub)],
);

/** How an account came to be: the first touch of the browser that it was first seen on. */
export const acquisitions = sqliteTable('acquisitions', {
  account_sub: accountRef().primaryKey(),
  invited_by: text().notNull(),
  ...arrivalColumns(),
});
