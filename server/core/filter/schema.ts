import { index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { accountRef } from '../../accounts/schema';
import { createdAt, serialId } from '../columns';

/** A text that the word filter has stopped, for the staff. */
export const blockedTexts = sqliteTable(
  'blocked_texts',
  {
    id: serialId(),
    author_sub: accountRef(),
    kind: text({ enum: ['post', 'comment'] }).notNull(),
    /** The post that was commented on or changed; null for a new one, which never got a number. */
    post_id: integer(),
    term: text().notNull(),
    body: text().notNull(),
    created_at: createdAt(),
  },
  (t) => [index('blocked_texts_created').on(t.created_at, t.kind, t.term, t.author_sub), index('blocked_texts_author').on(t.author_sub)],
);
