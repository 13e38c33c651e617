import { and, between, desc, eq, gt, gte, inArray, lt, type SQL, sql } from 'drizzle-orm';
import { Hono } from 'hono';
import type { EventCard } from '../../client/feed/records';
import type { CheckinsHoje, Evento } from '../../client/local/records';
import { DAY_MS, HOUR_MS } from '../../common/time';
import { anybody, currentUser } from '../accounts/access';
import { notBlocked } from '../accounts/blocks';
import { pageInCity, shownInCity } from '../accounts/cities';
import { type Account, accounts } from '../accounts/schema';
import { db } from '../core/db';
import { pageSize } from '../core/paging';
import { eventCheckins, events } from './schema';

/** Nobody says when an event ends, so it counts as running for this long. */
const EVENT_DURATION_MS = 4 * HOUR_MS;

/** What the posts that announce these events show of them. */
export function eventCards(ids: number[]): EventCard[] {
  if (!ids.length) return [];
  const { id, title, starts_at, place } = events;
  return db.select({ id, title, starts_at, place }).from(events).where(inArray(id, ids)).all();
}

interface EventQuery {
  city?: string;
  where?: SQL;
  time: 'upcoming' | 'past';
  limit: number;
}

/** Events that the viewer may see, the one nearest to now first. A running one counts as upcoming. */
export function listEvents(viewer: Account | undefined, { city, where, time, limit }: EventQuery): Evento[] {
  const inTime = (time === 'past' ? lt : gte)(events.starts_at, Date.now() - EVENT_DURATION_MS);
  const order = time === 'past' ? desc(events.starts_at) : events.starts_at;
  const visible = and(where, inTime, notBlocked(viewer?.id, events.author_sub));
  return db
    .select({ event: events, author_name: accounts.name })
    .from(events)
    .innerJoin(accounts, eq(accounts.id, events.author_sub))
    .where(pageInCity(events, { city, where: visible, order, limit }))
    .orderBy(order)
    .limit(limit)
    .all()
    .map(({ event, author_name }) => ({ ...event, author_name }));
}

export const eventRoutes = new Hono()
  .get('/api/events', anybody, (c) => {
    const time = c.req.query('scope') === 'passados' ? 'past' : 'upcoming';
    return c.json<{ events: Evento[] }>({
      events: listEvents(currentUser(c), { city: c.req.query('city'), time, limit: pageSize(c) }),
    });
  })

  /** Who has shown up at the doors of the city since midnight. */
  .get('/api/events/checkins/hoje', anybody, (c) => {
    const midnight = new Date().setHours(0, 0, 0, 0);
    const aroundToday = between(events.starts_at, midnight - DAY_MS, midnight + 2 * DAY_MS);
    const visible = and(shownInCity(c.req.query('city'), events.city), notBlocked(currentUser(c)?.id, events.author_sub));
    const visitors = db.$count(eventCheckins, and(eq(eventCheckins.event_id, events.id), gte(eventCheckins.created_at, midnight)));
    const visited = db
      .select({ title: events.title, starts_at: events.starts_at, visitors })
      .from(events)
      .where(and(aroundToday, gt(events.checkins, 0), visible))
      .orderBy(sql`+${events.starts_at}`) // without the plus SQLite reads the events of every city, by date
      .all()
      .filter((event) => event.visitors > 0);
    const next = visited.find(({ starts_at }) => starts_at + EVENT_DURATION_MS >= Date.now());
    return c.json<CheckinsHoje>({
      hoje: visited.reduce((sum, { visitors }) => sum + visitors, 0),
      eventos: visited.length,
      proximo: next ? { title: next.title } : null,
    });
  });
