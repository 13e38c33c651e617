import { and, asc, eq, isNull, lte, ne, or, sql } from 'drizzle-orm';
import { distanceKm } from '../../../common/geo';
import { HOUR_MS } from '../../../common/time';
import { getAccount } from '../../accounts/accounts';
import type { Account } from '../../accounts/schema';
import { db } from '../../core/db';
import { settings } from '../../core/settings';
import { notify } from '../../notices/notices';
import { drivers } from '../drivers/schema';
import { freeDriversIn } from './free-drivers';
import { type Ride, rideOffers, rides } from './schema';

/** Passengers stop following a search after that long, so nobody should still accept it. */
const MAX_SEARCH_MS = 2 * HOUR_MS;

/** Whom a ride can be offered to now: of the right kind, and without another offer. */
const freeDriversFor = ({ id, city, vehicle }: Ride, passenger: Account) =>
  db
    .select({ sub: drivers.account_sub, lat: drivers.lat, lng: drivers.lng, round: rideOffers.round })
    .from(drivers)
    .leftJoin(rideOffers, and(eq(rideOffers.ride_id, id), eq(rideOffers.driver_sub, drivers.account_sub)))
    .where(
      and(
        freeDriversIn(city, passenger.id),
        ne(drivers.account_sub, passenger.id),
        or(isNull(drivers.category), eq(drivers.category, vehicle)),
        sql`not exists (select 1 from ${rides} r where r.offered_to = ${drivers.account_sub} and r.status = 'procurando' and r.id <> ${id})`,
      ),
    )
    .all();

/** What was offered to somebody who cannot take it now goes to the next driver at once. */
export function passOffersOn(driverSub: string) {
  db.update(rides).set({ offered_to: null, offer_expires_at: null }).where(eq(rides.offered_to, driverSub)).run();
}

/**
 * Asks the nearest driver who was not asked yet in this round. Once all were, the next round begins; with `onlyNew` nothing
 * changes then. Gives how many were asked.
 */
export function offerToNext(ride: Ride, { onlyNew = false } = {}) {
  const passenger = getAccount(ride.client_sub ?? '');
  if (!passenger) return 0;
  const origin = { lat: ride.origin_lat, lng: ride.origin_lng };
  const candidates = freeDriversFor(ride, passenger).map(({ sub, lat, lng, round }) => ({
    sub,
    round: round ?? 0,
    // Nobody knows yet how far somebody without a position is: they come last.
    distance: lat === null || lng === null ? Number.POSITIVE_INFINITY : distanceKm(origin, { lat, lng }),
  }));
  const next = candidates.sort((a, b) => a.round - b.round || a.distance - b.distance).find(({ round }) => !(onlyNew && round));
  if (onlyNew && !next) return 0;
  const offer = next
    ? { offered_to: next.sub, offer_expires_at: Date.now() + settings.rideOfferMs }
    : { offered_to: null, offer_expires_at: null };
  db.update(rides).set(offer).where(eq(rides.id, ride.id)).run();
  if (!next) return 0;
  const round = next.round + 1;
  db.insert(rideOffers)
    .values({ ride_id: ride.id, driver_sub: next.sub, round })
    .onConflictDoUpdate({ target: [rideOffers.ride_id, rideOffers.driver_sub], set: { round, offered_at: Date.now() } })
    .run();
  if (round === 1) {
    notify(next.sub, 'ride_offer', passenger, { entity: 'offer', entity_id: ride.id, text: `${ride.from} → ${ride.to}` });
  }
  return 1;
}

/** A job: releases booked rides, passes offers on that nobody took in time, and gives up searches that nobody follows any more. */
export function advanceSearches() {
  const now = Date.now();
  const released = and(eq(rides.status, 'agendada'), lte(rides.scheduled_at, now + settings.bookingReleaseMs));
  db.update(rides).set({ status: 'procurando', searched_at: now }).where(released).run();
  const waiting = db
    .select()
    .from(rides)
    .where(and(eq(rides.status, 'procurando'), or(isNull(rides.offer_expires_at), lte(rides.offer_expires_at, now))))
    .orderBy(asc(rides.created_at))
    .all();
  for (const ride of waiting) {
    if (now > (ride.scheduled_at ?? ride.created_at) + MAX_SEARCH_MS) {
      const ended = {
        status: 'cancelada',
        ended_at: now,
        cancelled_by: 'central',
        cancel_reason: 'Nenhum motorista aceitou a tempo',
      } as const;
      db.update(rides)
        .set({ ...ended, offered_to: null, offer_expires_at: null })
        .where(eq(rides.id, ride.id))
        .run();
    } else offerToNext(ride);
  }
}
