import { index, integer, real, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { optionalAccountRef } from '../accounts/schema';
import { createdAt } from '../core/columns';

/** A file in the data folder. */
export const media = sqliteTable(
  'media',
  {
    /** "<folder>/<random name>.<ending>" */
    key: text().primaryKey(),
    /** Who sent it; null for what the server itself brought and for what the network keeps. No cascade: only `deleteMedia` also removes the file. */
    owner_sub: optionalAccountRef(),
    mime: text().notNull(),
    size: integer().notNull(),
    width: integer(),
    height: integer(),
    /** Seconds, for what plays. */
    duration: real(),
    created_at: createdAt(),
  },
  (t) => [index('media_owner').on(t.owner_sub)],
);

export type Media = typeof media.$inferSelect;
