import { and, asc, desc, eq, gt, gte, inArray, lt, not, or, type SQL, sql } from 'drizzle-orm';
import type { EventCard } from '../../../client/feed/records';
import type { Evento } from '../../../client/local/records';
import { MAX_LISTED_MS } from '../../../common/events';
import { isListedFor, mayDealWith } from '../../accounts/blocks';
import { cityOf, pageInCity } from '../../accounts/cities';
import { shownHandle } from '../../accounts/handles';
import { type Account, accounts } from '../../accounts/schema';
import { db } from '../../core/db';
import { kmBetweenCities } from '../../map/cities';
import { type EventRow, endOfEvent, eventCheckins, events } from '../schema';

/** What the posts that announce these events show of them. */
export function eventCards(ids: number[]): EventCard[] {
  if (!ids.length) return [];
  const { id, title, starts_at, valid_until, place, city, lat, lng, cancelled } = events;
  return db
    .select({ id, title, starts_at, valid_until, place, city, lat, lng, cancelled })
    .from(events)
    .where(inArray(id, ids))
    .all()
    .map((event) => ({ ...event, city: cityOf(event.city)?.name ?? '' }));
}

/** Whoever organises an event; without them it is in no list. */
const author = { author_sub: accounts.id, author_name: accounts.name, author_handle: shownHandle };
type Author = Record<'author_sub' | 'author_name', string> & { author_handle: string | null };

/** Events as one viewer sees them, without the keys that open their doors. */
function eventsFor(viewer: Account | undefined, rows: (EventRow & Author)[]): Evento[] {
  const ids = rows.map(({ id }) => id);
  const attended =
    viewer && ids.length
      ? db
          .select({ id: eventCheckins.event_id })
          .from(eventCheckins)
          .where(and(eq(eventCheckins.account_sub, viewer.id), inArray(eventCheckins.event_id, ids)))
          .all()
      : [];
  return rows.map((row) => ({
    id: row.id,
    title: row.title,
    kind: row.kind,
    starts_at: row.starts_at,
    place: row.place,
    city: cityOf(row.city)?.name ?? '',
    lat: row.lat,
    lng: row.lng,
    distance_km: Math.round((viewer && kmBetweenCities(viewer.city, row.city)) || 0) || null,
    description: row.description,
    author_sub: row.author_sub,
    author_name: row.author_name,
    author_handle: row.author_handle,
    interested: row.checkins,
    checkins: row.checkins,
    checkin_done: attended.some(({ id }) => id === row.id),
    isMine: row.author_sub === viewer?.id,
    ticket_enabled: row.ticket_enabled,
    cancelled: row.cancelled,
    valid_from: row.valid_from,
    valid_until: row.valid_until,
  }));
}

interface EventQuery {
  city?: string;
  where?: SQL;
  time: 'upcoming' | 'past';
  limit: number;
  /** The last event of the page before. */
  after?: Pick<EventRow, 'id' | 'starts_at'>;
}

/**
 * Events that the viewer may see, the one nearest to now first. A running one counts as upcoming; those without a date come
 * last. A cancelled one is listed for its organiser alone; who has a link to it learns what became of it.
 */
export function listEvents(viewer: Account | undefined, { city, where, time, limit, after }: EventQuery): Evento[] {
  const { id, starts_at } = events;
  const now = Date.now();
  const mayRun = gte(starts_at, now - MAX_LISTED_MS); // by the index, which knows no end
  const isOn = or(not(events.cancelled), eq(events.author_sub, viewer?.id ?? ''));
  const page = (when: SQL | undefined, order: SQL, size: number) =>
    db
      .select({ event: events, author })
      .from(events)
      .innerJoin(accounts, eq(accounts.id, events.author_sub))
      .where(pageInCity(events, { city, where: and(where, when, isOn, isListedFor(viewer?.id, events.author_sub)), order, limit: size }))
      .orderBy(order)
      .limit(size)
      .all()
      .map((found) => ({ ...found.event, ...found.author }));

  if (time === 'past') {
    const older = after && sql`(${starts_at}, ${id}) < (${after.starts_at}, ${after.id})`;
    return eventsFor(
      viewer,
      page(
        and(gt(starts_at, 0), lt(starts_at, now), or(not(mayRun), lt(endOfEvent(), now)), older),
        sql`${desc(starts_at)}, ${desc(id)}`,
        limit,
      ),
    );
  }
  const later = after && sql`(${starts_at}, ${id}) > (${after.starts_at}, ${after.id})`;
  const dated = after?.starts_at === 0 ? [] : page(and(mayRun, gte(endOfEvent(), now), later), sql`${asc(starts_at)}, ${asc(id)}`, limit);
  const left = limit - dated.length;
  const undated =
    left > 0 ? page(and(eq(starts_at, 0), after?.starts_at === 0 ? lt(id, after.id) : undefined), sql`${desc(id)}`, left) : [];
  return eventsFor(viewer, [...dated, ...undated]);
}

/** The event that a link names, whenever and wherever it is: a list of one, or of none. */
export const findEvent = (viewer: Account | undefined, id: number): Evento[] =>
  eventsFor(
    viewer,
    db
      .select({ event: events, author })
      .from(events)
      .innerJoin(accounts, eq(accounts.id, events.author_sub))
      .where(and(eq(events.id, id), mayDealWith(viewer?.id, events.author_sub)))
      .all()
      .map((found) => ({ ...found.event, ...found.author })),
  );
