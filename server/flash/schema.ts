import { index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { posts } from '../feed/schema';
import { listings } from '../market/schema';

/** What a short video has beyond its post. A video that came with an ordinary post has no row. */
export const clips = sqliteTable(
  'clips',
  {
    post_id: integer()
      .primaryKey()
      .references(() => posts.id, { onDelete: 'cascade' }),
    title: text().notNull().default(''),
    /** The listing that it shows. */
    product_id: integer().references(() => listings.id, { onDelete: 'set null' }),
  },
  (t) => [index('clips_product').on(t.product_id)],
);
