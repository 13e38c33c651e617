import { and, desc, eq, gte, lt } from 'drizzle-orm';
import { db } from '../../core/db';
import { type Ride, rides } from '../rides/schema';
import { totalCents } from '../rides/views';

/** What somebody has driven to its end in a span of time, the latest first. */
export const ridesDriven = (sub: string, from: number, to = Number.MAX_SAFE_INTEGER) =>
  db
    .select()
    .from(rides)
    .where(and(eq(rides.driver_sub, sub), eq(rides.status, 'concluida'), gte(rides.ended_at, from), lt(rides.ended_at, to)))
    .orderBy(desc(rides.ended_at))
    .all();

/** What these rides cost their passengers. All of it is the driver's. */
export const sumOf = (driven: Ride[]) => driven.reduce((sum, ride) => sum + totalCents(ride), 0);
