import { sql } from 'drizzle-orm';
import { check, index, integer, primaryKey, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { accountRef } from '../accounts/schema';
import { bool, createdAt, serialId } from '../core/columns';
import { media } from '../media/schema';

/** The columns are those of `VovovoPerfil`. */
export const datingProfiles = sqliteTable(
  'dating_profiles',
  {
    account_sub: accountRef().primaryKey(),
    enabled: bool(),
    age: integer(),
    gender: text({ enum: ['', 'mulher', 'homem', 'outro'] })
      .notNull()
      .default(''),
    pref: text({ enum: ['ambos', 'mulheres', 'homens'] })
      .notNull()
      .default('ambos'),
    city: text().notNull().default(''),
    work: text().notNull().default(''),
    tagline: text().notNull().default(''),
    bio: text().notNull().default(''),
    intent: text({ enum: ['namoro', 'encontros', 'amizade', 'conversa'] }),
    interests: text({ mode: 'json' }).$type<string[]>().notNull().default([]),
    max_km: integer().notNull().default(100),
    show_in_plaza: bool(true),
    verified: bool(),
    verified_at: integer(),
  },
  () => [check('dating_profiles_adult', sql`not enabled or coalesce(age, 0) >= 18`)],
);

/** The lasting photos of a profile. */
export const datingPhotos = sqliteTable(
  'dating_photos',
  {
    id: serialId(),
    owner_sub: accountRef(),
    media_key: text()
      .notNull()
      .references(() => media.key, { onDelete: 'cascade' }),
    /** The lowest is the main photo's; among equals the oldest comes first. */
    position: integer().notNull().default(0),
    created_at: createdAt(),
  },
  (t) => [index('dating_photos_owner').on(t.owner_sub), index('dating_photos_media').on(t.media_key)],
);

const fromOneToAnother = (name: string) =>
  sqliteTable(name, { from_sub: accountRef(), to_sub: accountRef(), created_at: createdAt() }, (t) => [
    primaryKey({ columns: [t.from_sub, t.to_sub] }),
    index(`${name}_to`).on(t.to_sub, t.created_at),
  ]);

export const datingLikes = fromOneToAnother('dating_likes');

/** Two people who sent each other an arrow are a match. */
export const datingArrows = fromOneToAnother('dating_arrows');
