import { index, integer, sqliteTable } from 'drizzle-orm/sqlite-core';
import { accountRef } from '../../accounts/schema';
import { outsideChannels } from '../../profile/crossposting/schema';

/** The outside channel that signs what somebody sells, with or without a shop. */
export const storeChannels = sqliteTable(
  'store_channels',
  {
    owner_sub: accountRef().primaryKey(),
    channel_id: integer()
      .notNull()
      .references(() => outsideChannels.id, { onDelete: 'cascade' }),
  },
  (t) => [index('store_channels_channel').on(t.channel_id)],
);
