import { and, eq } from 'drizzle-orm';
import { Hono } from 'hono';
import { member } from '../../accounts/access';
import { db } from '../../core/db';
import { write } from '../../core/write';
import { events } from '../schema';
import { ownEvent } from './organizer';
import { tickets } from './schema';

export const eventTicketRoutes = new Hono()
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
