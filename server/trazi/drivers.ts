import { Hono } from 'hono';
import type { MotoristasLivres } from '../../client/trazi/records';
import { cityOf } from '../accounts/cities';
import { Collection } from '../core/store';
import { isOnline } from '../realtime/presence';

/** Somebody who drives for others; `id` is the account. */
interface Driver {
  id: string;
  city: string;
}

export const drivers = new Collection<Driver>('drivers');

/** Whoever drives in a city and has the app open can be called. */
const freeDrivers = (slug: string) => drivers.filter(({ id, city }) => city === slug && isOnline(id));

/** Whether two people meet over a ride or an order that is under way: they may call each other. There are none yet. */
export const shareOpenOrder = (_one: string, _other: string) => false;

export const traziRoutes = new Hono().get('/api/trazi/livres', (c) => {
  const city = c.req.query('city') ?? '';
  return c.json<MotoristasLivres>({ livres: freeDrivers(city).length, cidade: cityOf(city)?.name ?? '' });
});
