import { and, eq, inArray, or } from 'drizzle-orm';
import { Hono } from 'hono';
import type { MotoristasLivres } from '../../../client/trazi/records';
import { anybody } from '../../accounts/access';
import { notBlocked } from '../../accounts/blocks';
import { cityOf } from '../../accounts/cities';
import { countRowsWhere, db } from '../../core/db';
import { drivers } from '../drivers/schema';
import { shareDelivery } from '../orders/pairs';
import { DRIVING } from './moves';
import { isFree, rides } from './schema';

/** Drivers online in a city who have nobody on board. */
export const countFreeDrivers = (city: string) =>
  countRowsWhere(
    drivers,
    and(eq(drivers.city, city), drivers.online, isFree(drivers.account_sub), notBlocked(undefined, drivers.account_sub)),
  );

/** Whether two people meet over a ride or an order that is under way: they may call each other. */
export const shareOpenOrder = (one: string, other: string) => shareRide(one, other) || shareDelivery(one, other);

const shareRide = (one: string, other: string) => {
  const pair = (passenger: string, driver: string) => and(eq(rides.client_sub, passenger), eq(rides.driver_sub, driver));
  return !!db
    .select({ id: rides.id })
    .from(rides)
    .where(and(or(pair(one, other), pair(other, one)), inArray(rides.status, DRIVING)))
    .get();
};

export const traziRoutes = new Hono().get('/api/trazi/livres', anybody, (c) => {
  const city = c.req.query('city') ?? '';
  return c.json<MotoristasLivres>({ livres: countFreeDrivers(city), cidade: cityOf(city)?.name ?? '' });
});
