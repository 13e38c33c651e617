import { Hono } from 'hono';
import type { EventCard } from '../client/feed/post';
import type { Evento } from '../client/local/event';
import { accounts, whoAsks } from './accounts';
import { shownIn } from './cities';
import { pageSize } from './fields';
import { isApart } from './people';
import { Collection } from './store';

/** `interested`: the accounts that said that they come. */
export interface EventRecord extends Omit<Evento, 'author_name' | 'interested'> {
  interested: string[];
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

export const eventRoutes = new Hono().get('/api/events', (c) => {
  const viewer = whoAsks(c);
  const past = c.req.query('scope') === 'passados';
  const found = events
    .filter((event) => isOver(event) === past && shownIn(c.req.query('city'), event.city) && !isApart(viewer?.id, event.author_sub))
    .sort((one, other) => (past ? other.starts_at - one.starts_at : one.starts_at - other.starts_at));
  return c.json({
    events: found.slice(0, pageSize(c)).map(
      ({ interested, ...event }): Evento => ({
        ...event,
        author_name: accounts.get(event.author_sub)?.name ?? 'Alguém',
        interested: interested.length,
      }),
    ),
  });
});
