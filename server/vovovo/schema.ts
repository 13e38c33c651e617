import { sql } from 'drizzle-orm';
import { check, index, integer, primaryKey, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { BRAZIL_BEHIND_UTC_MS } from '../../common/dates';
import { MIN_AGE } from '../../common/dating';
import { DATING_NOTICES } from '../../common/notices';
import { HOUR_MS } from '../../common/time';
import { accountRef, accounts } from '../accounts/schema';
import { bool, createdAt, serialId } from '../core/columns';
import { countRows, SchemaSql } from '../core/triggers';
import { media } from '../media/schema';

/** The columns are those of `VovovoPerfil`, and two that the database keeps by itself. */
export const datingProfiles = sqliteTable(
  'dating_profiles',
  {
    account_sub: accountRef().primaryKey(),
    enabled: integer({ mode: 'boolean' }),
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
    /** When the last selfie was accepted; null until then. `isVerified` says whether it still counts. */
    verified_at: integer(),
    /** Where the deck shows the profile: the city that it names, else that of the account. */
    shown_city: text().notNull().default(''),
    like_count: integer().notNull().default(0),
  },
  (t) => [
    check('dating_profiles_adult', sql`not enabled or coalesce(age, 0) >= 18`),
    // The deck reads a city from its newest profile on; one for each set of filters, so that it reads no row that they leave out.
    ...[[t.shown_city], [t.shown_city, t.gender], [t.shown_city, t.intent], [t.shown_city, t.gender, t.intent]].map((columns) =>
      index(`dating_profiles_${columns.map(({ name }) => name).join('_')}`)
        .on(...(columns as [typeof t.shown_city]))
        .where(sql`enabled`),
    ),
  ],
);

export const shownCity = new SchemaSql(
  [
    ['insert', 'INSERT ON "dating_profiles"', 'account_sub'],
    ['update', 'UPDATE OF "city" ON "dating_profiles"', 'account_sub'],
    ['move', 'UPDATE OF "city" ON "accounts"', 'id'],
  ].map(
    ([name, event, sub]) =>
      `CREATE TRIGGER "dating_profiles_city_${name}" AFTER ${event} BEGIN UPDATE "dating_profiles" SET shown_city = coalesce(nullif(city, ''), (SELECT city FROM "accounts" WHERE id = account_sub)) WHERE account_sub = new.${sub}; END;`,
  ),
);

const today = (format: string) => `strftime('${format}', 'now', '-${BRAZIL_BEHIND_UTC_MS / HOUR_MS} hours')`;
/** In SQL, by Brazil's clock: whoever was born later is a child. */
export const lastAdultBirthdate = `((${today('%Y')} - ${MIN_AGE}) || ${today('-%m-%d')})`;

const datingNotices = `kind IN (${DATING_NOTICES.map((kind) => `'${kind}'`)})`;

/** Whoever turns out to be a child is switched off, and keeps no word of who liked them. What others were told of somebody goes when they are off. */
export const leaving = new SchemaSql([
  `CREATE TRIGGER "dating_profiles_minor" AFTER UPDATE OF "birthdate" ON "accounts" WHEN new.birthdate > ${lastAdultBirthdate} BEGIN UPDATE "dating_profiles" SET enabled = 0 WHERE account_sub = new.id; DELETE FROM "notices" WHERE recipient_sub = new.id AND ${datingNotices}; END;`,
  `CREATE TRIGGER "dating_profiles_off" AFTER UPDATE OF "enabled" ON "dating_profiles" WHEN NOT new.enabled BEGIN DELETE FROM "notices" WHERE actor_sub = new.account_sub AND ${datingNotices}; END;`,
]);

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

/**
 * Whether a profile shows "Verificado": the selfie speaks for the photo that people see first, so it has to be the later of the two.
 * Without dating photos that is the account's picture.
 */
export const isVerified = sql<boolean>`coalesce(${datingProfiles.verified_at} >= coalesce(
  (select p.created_at from ${datingPhotos} as p where p.owner_sub = ${datingProfiles.account_sub} order by p.position, p.id limit 1),
  (select m.created_at from ${accounts} as a join ${media} as m on m.owner_sub = a.id
    where a.id = ${datingProfiles.account_sub} and '/media/' || replace(m.key, '/', '%2F') = a.picture),
  0), 0)`.mapWith(Boolean);

const fromOneToAnother = (name: string) =>
  sqliteTable(name, { from_sub: accountRef(), to_sub: accountRef(), created_at: createdAt() }, (t) => [
    primaryKey({ columns: [t.from_sub, t.to_sub] }),
    index(`${name}_to`).on(t.to_sub, t.created_at),
  ]);

export const datingLikes = fromOneToAnother('dating_likes');

export const datingLikeCounter = countRows(datingProfiles.like_count, datingLikes.to_sub, 'account_sub');

/** Two people who sent each other an arrow are a match. */
export const datingArrows = fromOneToAnother('dating_arrows');
