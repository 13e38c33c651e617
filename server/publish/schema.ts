import { index, integer, primaryKey, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { accountRef, accounts } from '../accounts/schema';
import { bool, createdAt, serialId } from '../core/columns';
import { media } from '../media/schema';

const mediaRef = () =>
  text()
    .notNull()
    .references(() => media.key, { onDelete: 'cascade' });

export const stories = sqliteTable(
  'stories',
  {
    id: serialId(),
    author_sub: accountRef(),
    media_key: mediaRef().unique(),
    media_type: text({ enum: ['image', 'video'] }).notNull(),
    caption: text().notNull(),
    city: text().notNull(),
    created_at: createdAt(),
    expires_at: integer().notNull(),
    /** A story of the demo town starts anew when it expires, so that there is always something to see. */
    repeats_daily: bool(),
  },
  (t) => [index('stories_author').on(t.author_sub), index('stories_city').on(t.city), index('stories_expires').on(t.expires_at)],
);

export type StoryRow = typeof stories.$inferSelect;

/** Who has seen a story, and whether they gave it a heart. */
export const storyViews = sqliteTable(
  'story_views',
  {
    story_id: integer()
      .notNull()
      .references(() => stories.id, { onDelete: 'cascade' }),
    viewer_sub: accountRef(),
    liked: bool(),
  },
  (t) => [primaryKey({ columns: [t.story_id, t.viewer_sub] }), index('story_views_viewer').on(t.viewer_sub)],
);

/** A picture in somebody's collection. */
export const stickers = sqliteTable(
  'stickers',
  {
    id: serialId(),
    /** Null once its owner removed it: comments still show it, and others may still save it. */
    owner_sub: text().references(() => accounts.id, { onDelete: 'cascade' }),
    key: mediaRef(),
    name: text().notNull(),
    category: text().notNull(),
    is_public: bool(),
  },
  (t) => [uniqueIndex('stickers_key').on(t.key, t.owner_sub), index('stickers_owner').on(t.owner_sub)],
);
