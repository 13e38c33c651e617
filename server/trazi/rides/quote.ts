import type { TraziQuote, VeiculoTrazi } from '../../../client/trazi/records';
import { type Fare, fareOf, MAX_PAID_PICKUP_KM } from '../../../common/fares';
import { distanceKm, type Point } from '../../../common/geo';
import { MINUTE_MS } from '../../../common/time';
import { routeBetween } from '../../map/routes';
import { getFare, vehicles } from './fares';

/** What a vehicle makes in town, lights and bends included. */
const SPEED_KMH: Record<VeiculoTrazi, number> = { moto: 30, economico: 24, carro: 24 };

/** Streets are longer than the straight line. */
const DETOUR = 1.3;

export const secondsFor = (km: number, vehicle: VeiculoTrazi) => Math.round((km / SPEED_KMH[vehicle]) * 3600);

/** How long a vehicle needs from one place to another, without working out the streets: for what is asked every few seconds. */
export const secondsBetween = (from: Point, to: Point, vehicle: VeiculoTrazi) => secondsFor(distanceKm(from, to) * DETOUR, vehicle);

/** The price of a ride and what it rests on. The quote, the ride itself and nobody else work it out. */
export function priceRide(km: number, vehicle: VeiculoTrazi) {
  const duration_s = secondsFor(km, vehicle);
  const { total_cents } = fareOf(getFare(vehicle), { km, minutes: (duration_s * 1000) / MINUTE_MS, pickupKm: 0 });
  return { duration_s, price_cents: total_cents };
}

/** What a driver from far away adds to a ride's price: nothing where the least fare covers the way. */
export function pickupFee(fare: Fare, { km, minutes, pickupKm }: { km: number; minutes: number; pickupKm: number }) {
  const withPickup = fareOf(fare, { km, minutes, pickupKm: Math.min(pickupKm, MAX_PAID_PICKUP_KM) });
  return withPickup.total_cents - fareOf(fare, { km, minutes, pickupKm: 0 }).total_cents;
}

/** Each vehicle that the staff has switched on; `minutesAway` says how long it needs to the passenger, if anybody drives one. */
export function quoteRide(from: Point, to: Point, minutesAway: (vehicle: VeiculoTrazi) => number | undefined): TraziQuote {
  const { km } = routeBetween(from, to);
  const offered = vehicles.filter((vehicle) => getFare(vehicle).corrida_ativa);
  const opcoes = offered.map((id) => ({ id, preco: priceRide(km, id).price_cents / 100, etaMin: minutesAway(id) }));
  return { opcoes, km };
}
