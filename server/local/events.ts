import { type Context, Hono } from 'hono';
import type { EventCard } from '../../client/feed/records';
import type { Evento } from '../../client/local/records';
import { accounts, currentUser } from '../accounts/accounts';
import { shownIn } from '../accounts/cities';
import { isBlockedPair } from '../accounts/people';
import { pageSize } from '../core/fields';
import { Collection } from '../core/store';

/** `interested`: the accounts that said that they come; `checkins`: those who showed up at the door, and when. */
export interface EventRecord extends Omit<Evento, 'author_name' | 'interested' | 'checkins'> {
  interested: string[];
  checkins: { sub: string; at: number }[];
}

export const events = new Collection<EventRecord>('events');

/** What the post that announces an event shows of it. */
export function eventCard(id: number | null): EventCard | null {
  const event = id && events.get(id);
  return event ? { id, title: event.title, starts_at: event.starts_at, place: event.place } : null;
}

/** Nobody says when an event ends, so it counts as running for some hours. */
const LASTS = 4 * 3_600_000;

export const isOver = ({ starts_at }: EventRecord) => starts_at + LASTS < Date.now();

/** The events of the chosen city that the one who asks may meet, by their start. */
function eventsFor(c: Context) {
  const viewer = currentUser(c);
  return events
    .filter(({ city, author_sub }) => shownIn(c.req.query('city'), city) && !isBlockedPair(viewer?.id, author_sub))
    .sort((one, other) => one.starts_at - other.starts_at);
}

const eventFor = ({ interested, checkins, ...event }: EventRecord): Evento => ({
  ...event,
  author_name: accounts.get(event.author_sub)?.name ?? 'Alguém',
  interested: interested.length,
  checkins: checkins.length,
});

export const eventRoutes = new Hono()
  .get('/api/events', (c) => {
    const found = eventsFor(c);
    const listed = c.req.query('scope') === 'passados' ? found.filter(isOver).reverse() : found.filter((event) => !isOver(event));
    return c.json({ events: listed.slice(0, pageSize(c)).map(eventFor) });
  })

  /** Who has shown up at the doors of the city since midnight. */
  .get('/api/events/checkins/hoje', (c) => {
    const midnight = new Date().setHours(0, 0, 0, 0);
    const visits = eventsFor(c).map((event) => ({ event, today: event.checkins.filter(({ at }) => at >= midnight).length }));
    const visited = visits.filter(({ today }) => today);
    const next = visited.find(({ event }) => !isOver(event))?.event;
    return c.json({
      hoje: visited.reduce((sum, { today }) => sum + today, 0),
      eventos: visited.length,
      proximo: next ? { title: next.title } : null,
    });
  });
