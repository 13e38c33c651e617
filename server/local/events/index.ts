import { and, between, count, eq, gt, gte, sql } from 'drizzle-orm';
import { Hono } from 'hono';
import type { CheckinsHoje, Evento } from '../../../client/local/records';
import { startOfBrazilianDay } from '../../../common/dates';
import { eventEnd, MAX_LISTED_MS } from '../../../common/events';
import { DAY_MS } from '../../../common/time';
import { anybody, currentUser } from '../../accounts/access';
import { isListedFor } from '../../accounts/blocks';
import { cityMeant, shownInCity } from '../../accounts/cities';
import { db } from '../../core/db';
import { pageSize } from '../../core/paging';
import { eventCheckins, events } from '../schema';
import { findEvent, listEvents } from './list';

export const eventRoutes = new Hono()
  .get('/api/events', anybody, (c) => {
    const { scope, city = '', cursor = '', id: linked } = c.req.query();
    if (linked) return c.json<{ events: Evento[] }>({ events: findEvent(currentUser(c), Number(linked) || 0) });
    const limit = pageSize(c);
    const [, starts_at, id] = /^(\d{1,15})-(\d{1,15})$/.exec(cursor) ?? [];
    const found = listEvents(currentUser(c), {
      city: cityMeant(city)?.slug ?? city,
      time: scope === 'passados' ? 'past' : 'upcoming',
      limit: limit + 1,
      after: id ? { starts_at: Number(starts_at), id: Number(id) } : undefined,
    });
    const page = found.slice(0, limit);
    const last = page.at(-1);
    return c.json<{ events: Evento[]; nextCursor: string | null }>({
      events: page,
      nextCursor: last && found.length > limit ? `${last.starts_at}-${last.id}` : null,
    });
  })

  /** Who has shown up at the doors of the city since midnight. */
  .get('/api/events/checkins/hoje', anybody, (c) => {
    const midnight = startOfBrazilianDay(Date.now());
    const mayBeToday = between(events.starts_at, midnight - MAX_LISTED_MS, midnight + 2 * DAY_MS);
    const visible = and(shownInCity(c.req.query('city'), events.city), isListedFor(currentUser(c)?.id, events.author_sub));
    const visited = db
      .select({
        title: events.title,
        starts_at: events.starts_at,
        valid_until: events.valid_until,
        cancelled: events.cancelled,
        visitors: count(),
      })
      .from(events)
      .innerJoin(eventCheckins, and(eq(eventCheckins.event_id, events.id), gte(eventCheckins.created_at, midnight)))
      .where(and(mayBeToday, gt(events.checkins, 0), visible))
      // Without the pluses SQLite reads every check-in that there ever was, or the events of every city, by date.
      .groupBy(sql`+${events.id}`)
      .orderBy(sql`+${events.starts_at}`)
      .all();
    const next = visited.find((event) => !event.cancelled && eventEnd(event) >= Date.now());
    return c.json<CheckinsHoje>({
      hoje: visited.reduce((sum, { visitors }) => sum + visitors, 0),
      eventos: visited.length,
      proximo: next ? { title: next.title } : null,
    });
  });
