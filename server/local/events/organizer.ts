import { asc, eq } from 'drizzle-orm';
import { Hono } from 'hono';
import type { PaginaDoOrganizador } from '../../../client/local/organizer/records';
import { eventEnd } from '../../../common/events';
import { anybody, currentUser } from '../../accounts/access';
import { hasPaidBadge } from '../../accounts/badges';
import { cityOf } from '../../accounts/cities';
import { personOr404 } from '../../accounts/people';
import { db } from '../../core/db';
import { events } from '../schema';

/** Far more than one person organises; the page lists the last twelve. */
const MAX_EVENTS = 500;

export const organizerRoutes = new Hono().get('/api/organizadores/:username', anybody, (c) => {
  const handle = `@${c.req.param('username')}`;
  const { id, name, username, picture, city, bio, badge } = personOr404(currentUser(c), handle, 'Organizador não encontrado.');
  const { title, starts_at, valid_until, place, cancelled, ticket_enabled, checkins } = events;
  const all = db
    .select({ id: events.id, title, starts_at, valid_until, place, cancelled, ticket_enabled, checkins })
    .from(events)
    .where(eq(events.author_sub, id))
    .orderBy(asc(starts_at))
    .limit(MAX_EVENTS)
    .all();
  const isPast = (event: (typeof all)[0]) => eventEnd(event) < Date.now();
  const undated = all.filter((event) => !event.starts_at);
  return c.json<PaginaDoOrganizador>({
    organizador: { name, username, picture, city: cityOf(city)?.name ?? '', about: bio, selo: hasPaidBadge({ badge }) },
    proximos: [...all.filter((event) => event.starts_at && !isPast(event)), ...undated],
    passados: all.filter(isPast).reverse(),
    total_presencas: all.reduce((sum, event) => sum + event.checkins, 0),
  });
});
