import { index, integer, primaryKey, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { accountRef, optionalAccountRef } from '../accounts/schema';
import { groups } from '../conversations/schema';
import { bool, createdAt, randomToken, serialId } from '../core/columns';

const cascade = { onDelete: 'cascade' } as const;

/** Channels of neighbourhoods. Whoever made one moderates it; it outlives them. */
export const radioNeighborhoods = sqliteTable(
  'radio_neighborhoods',
  {
    id: serialId(),
    /** A city's slug, and the name in the form in which it is compared: they make the channel's key. */
    city: text().notNull(),
    slug: text().notNull(),
    name: text().notNull(),
    creator_sub: optionalAccountRef(),
  },
  (t) => [uniqueIndex('radio_neighborhoods_place').on(t.city, t.slug), index('radio_neighborhoods_creator').on(t.creator_sub)],
);

/** Rooms that people enter by their owner's invitation. */
export const radioRooms = sqliteTable(
  'radio_rooms',
  {
    id: serialId(),
    name: text().notNull(),
    owner_sub: accountRef(),
    /** In the invitation's link. */
    invite_token: text().notNull().unique().$defaultFn(randomToken),
    created_at: createdAt(),
  },
  (t) => [index('radio_rooms_owner').on(t.owner_sub)],
);

/** Who may enter a room, its owner among them. */
export const radioRoomMembers = sqliteTable(
  'radio_room_members',
  {
    account_sub: accountRef(),
    room_id: integer()
      .notNull()
      .references(() => radioRooms.id, cascade),
  },
  (t) => [primaryKey({ columns: [t.account_sub, t.room_id] }), index('radio_room_members_room').on(t.room_id)],
);

/** The groups that have a radio of their own. */
export const groupRadios = sqliteTable('group_radios', {
  group_id: integer()
    .primaryKey()
    .references(() => groups.id, cascade),
});

/** The channels that somebody follows, by key. */
export const radioFavorites = sqliteTable(
  'radio_favorites',
  { account_sub: accountRef(), channel: text().notNull(), created_at: createdAt() },
  (t) => [primaryKey({ columns: [t.account_sub, t.channel] })],
);

/** What moderators have decided about somebody in a channel: they may not speak, or not even enter. */
export const radioRestrictions = sqliteTable(
  'radio_restrictions',
  { channel: text().notNull(), account_sub: accountRef(), banned: bool(), created_at: createdAt() },
  (t) => [primaryKey({ columns: [t.channel, t.account_sub] }), index('radio_restrictions_account').on(t.account_sub)],
);
