import { eq, sql } from 'drizzle-orm';
import { Hono } from 'hono';
import type { MotoristasLivres } from '../../../client/trazi/records';
import { anybody } from '../../accounts/access';
import { cityOf } from '../../accounts/cities';
import { db } from '../../core/db';
import { isOnline } from '../../realtime/presence';
import { drivers } from '../drivers/schema';

/** Whoever drives in a city and has the app open can be called. */
function freeDrivers(city: string) {
  // As one value: fetching rows one by one costs more than finding them.
  const subs = sql`json_group_array(${drivers.account_sub})`.mapWith((json): string[] => JSON.parse(json));
  return db.select({ subs }).from(drivers).where(eq(drivers.city, city)).get()?.subs.filter(isOnline) ?? [];
}

/** Whether two people meet over a ride or an order that is under way: they may call each other. There are none yet. */
export const shareOpenOrder = (_one: string, _other: string) => false;

export const traziRoutes = new Hono().get('/api/trazi/livres', anybody, (c) => {
  const city = c.req.query('city') ?? '';
  return c.json<MotoristasLivres>({ livres: freeDrivers(city).length, cidade: cityOf(city)?.name ?? '' });
});
