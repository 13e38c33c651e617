/** What a ride or a delivery costs with one kind of vehicle. */
export interface Fare {
  base_cents: number;
  km_cents: number;
  /** For rides alone. */
  min_cents: number;
  /** For the way to the passenger, beyond the free metres. */
  embarque_km_cents: number;
  minimo_cents: number;
  embarque_gratis_m: number;
}

const MIN_KM = 0.6;

/**
 * Nobody pays more of the way to a pickup: it rests on where a driver's or courier's own page says they are, and whoever asks
 * for a ride is told of a small addition.
 */
export const MAX_PAID_PICKUP_KM = 6;

/**
 * The one price of a trip, in cents: for the quote, for the ride itself, and for the staff who try other fares. It is charged
 * by the hundred metres, and each part is rounded by itself. A delivery has no minutes.
 */
export function fareOf(fare: Fare, { km, minutes, pickupKm }: { km: number; minutes: number; pickupKm: number }) {
  const steps = Math.ceil(Number((Math.max(MIN_KM, km) * 10).toFixed(6))); // 1.1 * 10 is a little more than 11
  const chargedPickupKm = Math.max(0, pickupKm - fare.embarque_gratis_m / 1000);
  const pickup_cents = Math.round(fare.embarque_km_cents * chargedPickupKm);
  const gross =
    fare.base_cents + Math.round((fare.km_cents * steps) / 10) + Math.round(fare.min_cents * Math.max(0, minutes)) + pickup_cents;
  return { total_cents: Math.max(fare.minimo_cents, gross), pickup_cents, chargedPickupKm };
}
