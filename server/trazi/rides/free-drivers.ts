import { and, eq, type SQLWrapper, sql } from 'drizzle-orm';
import { type Context, Hono } from 'hono';
import type { MotoristasLivres } from '../../../client/trazi/records';
import { anybody, currentUser } from '../../accounts/access';
import { mayDealWith } from '../../accounts/blocks';
import { cityOf } from '../../accounts/cities';
import { sessions } from '../../accounts/schema';
import { currentSessionId } from '../../accounts/sessions';
import { countRowsWhere } from '../../core/db';
import { settings } from '../../core/settings';
import { isReachable } from '../../notices/choices';
import { createHeartbeats } from '../../realtime/heartbeats';
import { drivers } from '../drivers/schema';
import { isFree } from './schema';
import { notBarred } from './trust';

/** The sessions in which a driver's panel was open a moment ago. */
const openPanels = createHeartbeats(settings.driverAwayMs);
export const seePanel = (c: Context) => openPanels.beat(String(currentSessionId(c)));

/** Whether the driver in `column` has the panel open on some device, for queries. The "+" keeps SQLite from trying each panel. */
export const hasOpenPanel = (column: SQLWrapper) => sql`exists (
  select 1 from ${sessions} as s
  where s.account_sub = ${column} and +s.id in (select value from json_each(${JSON.stringify(openPanels.alive().map(Number))}))
)`;

const startedAt = Date.now();

/** Online, and there: a push reaches them, or they have the panel open. Just after a start nobody is known to have left. */
export const isAtWork = () =>
  Date.now() - startedAt < settings.driverAwayMs
    ? sql`${drivers.online}`
    : sql`(${drivers.online} and (${hasOpenPanel(drivers.account_sub)} or ${isReachable(drivers.account_sub, 'pedidos')}))`;

/** Nobody on board, and allowed to drive; with a passenger, also on good terms with them. */
export const mayTakeRide = (passenger?: string) =>
  and(mayDealWith(passenger, drivers.account_sub), isFree(drivers.account_sub), notBarred(drivers.account_sub, 'motorista'));

/** The drivers of a city who can take a ride now: those whom the search asks, whom people see counted, and whose way is told. */
export const freeDriversIn = (city: string, passenger?: string) => and(eq(drivers.city, city), isAtWork(), mayTakeRide(passenger));

export const countFreeDrivers = (city: string, passenger?: string) => countRowsWhere(drivers, freeDriversIn(city, passenger));

export const traziRoutes = new Hono().get('/api/trazi/livres', anybody, (c) => {
  const city = c.req.query('city') ?? '';
  return c.json<MotoristasLivres>({ livres: countFreeDrivers(city, currentUser(c)?.id), cidade: cityOf(city)?.name ?? '' });
});
