import { index, integer, primaryKey, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import type { Formato } from '../../client/estudio/records';
import { accountRef, optionalAccountRef } from '../accounts/schema';
import { bool, createdAt } from '../core/columns';

/** A recording room. It ends with its director, and is deleted a little later. */
export const studioRooms = sqliteTable(
  'studio_rooms',
  {
    code: text().primaryKey(),
    director_sub: accountRef(),
    title: text().notNull(),
    format: text().$type<Formato>().notNull(),
    on_air_sub: optionalAccountRef(),
    recording: bool(),
    created_at: createdAt(),
    ended_at: integer(),
  },
  (t) => [index('studio_rooms_director').on(t.director_sub), index('studio_rooms_on_air').on(t.on_air_sub)],
);

export type StudioRoom = typeof studioRooms.$inferSelect;

/** Who is in a room as a camera; the director can be, too, on a second device. */
export const studioCameras = sqliteTable(
  'studio_cameras',
  {
    room_code: text()
      .notNull()
      .references(() => studioRooms.code, { onDelete: 'cascade' }),
    account_sub: accountRef(),
    entered_at: createdAt(),
  },
  (t) => [primaryKey({ columns: [t.room_code, t.account_sub] }), index('studio_cameras_account').on(t.account_sub)],
);
