import { and, eq } from 'drizzle-orm';
import { Hono } from 'hono';
import { member, requireUser } from '../../accounts/access';
import { requireDailyLimit } from '../../accounts/daily-limits';
import { db } from '../../core/db';
import { Refusal } from '../../core/errors';
import { readBody } from '../../core/validate';
import { write } from '../../core/write';
import { announceEvent, moment } from '../events/publish';
import { events } from '../schema';
import { created, ownEvent } from './organizer';
import { tickets, ticketTiers } from './schema';

export const eventTicketRoutes = new Hono()
  /** The same event at another time, with its batches and settings, and without its tickets. */
  .post('/api/events/:id/clone', member, async (c) => {
    const { startsAt } = await readBody(c, { startsAt: moment('A data') });
    if (startsAt <= Date.now()) throw new Refusal(400, 'Escolha uma data futura.');
    return created(
      write(c, () => {
        const original = ownEvent(c);
        requireDailyLimit(requireUser(c), 'post');
        const { id, interested, checkins, cancelled, checkin_token, checkin_closed_at, door_key, ...kept } = original;
        const shift = startsAt - original.starts_at;
        const shifted = (time: number) => (time && original.starts_at ? time + shift : 0);
        const event = db
          .insert(events)
          .values({ ...kept, starts_at: startsAt, valid_from: shifted(kept.valid_from), valid_until: shifted(kept.valid_until) })
          .returning()
          .get();
        for (const { name, price, qty } of db.select().from(ticketTiers).where(eq(ticketTiers.event_id, id)).all())
          db.insert(ticketTiers).values({ event_id: event.id, name, price, qty }).run();
        announceEvent(event);
        return { id: event.id };
      }),
    );
  })

  /** Calls the event off, with every ticket that still had places left. */
  .post('/api/events/:id/cancel', member, (c) =>
    write(c, () => {
      const { id, cancelled } = ownEvent(c);
      if (cancelled) return { already: true, cancelados: 0 };
      db.update(events).set({ cancelled: true }).where(eq(events.id, id)).run();
      const invalidated = db
        .update(tickets)
        .set({ status: 'cancelled' })
        .where(and(eq(tickets.event_id, id), eq(tickets.status, 'issued')))
        .run();
      return { already: false, cancelados: invalidated.changes };
    }),
  );
