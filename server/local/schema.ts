import { index, integer, primaryKey, real, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import type { Evento, Profissional } from '../../client/local/records';
import { accountRef } from '../accounts/schema';
import { bool, createdAt, randomToken, serialId } from '../core/columns';
import { countRows } from '../core/triggers';

/** The ad of somebody who offers a service. Its picture and its seal are the account's. */
export const professionals = sqliteTable(
  'professionals',
  {
    id: serialId(),
    sub: accountRef(),
    name: text().notNull(),
    title: text().notNull(),
    category: text().$type<Profissional['category']>().notNull(),
    isCompany: bool(),
    neighborhood: text().notNull().default(''),
    city: text().notNull(),
    servicesTags: text({ mode: 'json' }).$type<string[]>().notNull(),
    bio: text().notNull().default(''),
  },
  (t) => [index('professionals_city').on(t.city), index('professionals_account').on(t.sub)],
);

export const events = sqliteTable(
  'events',
  {
    id: serialId(),
    author_sub: accountRef(),
    title: text().notNull(),
    kind: text().$type<Evento['kind']>().notNull(),
    starts_at: integer().notNull(),
    place: text().notNull(),
    city: text().notNull(),
    lat: real(),
    lng: real(),
    description: text().notNull().default(''),
    /** How many `eventInterests` and `eventCheckins` it has. */
    interested: integer().notNull().default(0),
    checkins: integer().notNull().default(0),
    cancelled: bool(),
    /** Opens the page on which guests confirm their presence. */
    checkin_token: text().notNull().unique().$defaultFn(randomToken),
    checkin_closed_at: integer(),
    /** Opens the door's page as its organiser. */
    door_key: text().notNull().$defaultFn(randomToken),
    ticket_enabled: bool(),
    /** As typed: "R$ 20", "1 kg de alimento". */
    ticket_price: text().notNull().default(''),
    /** Places; 0 for no limit. */
    ticket_qty: integer().notNull().default(0),
    /** What the organiser writes on every ticket. */
    ticket_custom: text().notNull().default(''),
    ticket_color: text().notNull().default(''),
    ticket_sponsor: text().notNull().default(''),
    /** When the door lets people in; 0 for no limit. */
    valid_from: integer().notNull().default(0),
    valid_until: integer().notNull().default(0),
    /** The code on the holder's page changes by itself. */
    ticket_rotating: bool(),
    /** The door takes a photograph with each entry. */
    ticket_photo: bool(),
  },
  (t) => [index('events_starts').on(t.starts_at), index('events_city').on(t.city, t.starts_at), index('events_author').on(t.author_sub)],
);

const eventRef = () =>
  integer()
    .notNull()
    .references(() => events.id, { onDelete: 'cascade' });

/** Who said that they will come. */
export const eventInterests = sqliteTable('event_interests', { event_id: eventRef(), account_sub: accountRef() }, (t) => [
  primaryKey({ columns: [t.event_id, t.account_sub] }),
  index('event_interests_account').on(t.account_sub),
]);

export const interestCounter = countRows(events.interested, eventInterests.event_id);

/** Who showed up at the door. */
export const eventCheckins = sqliteTable(
  'event_checkins',
  { event_id: eventRef(), account_sub: accountRef(), created_at: createdAt() },
  (t) => [primaryKey({ columns: [t.event_id, t.account_sub] }), index('event_checkins_account').on(t.account_sub)],
);

export const checkinCounter = countRows(events.checkins, eventCheckins.event_id);
