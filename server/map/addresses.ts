import { and, desc, eq } from 'drizzle-orm';
import { distanceKm, type Point } from '../../common/geo';
import { db } from '../core/db';
import { confirmedAddresses } from './schema';
import { findAddresses, streetBeside, type TownAddress } from './streets';

export { nearestAddress, type TownAddress } from './streets';

/** Names return in a city, so a confirmed door counts only for the address near it. */
const MAX_CORRECTION_KM = 1.5;

/** A typed address in its parts. People write "Rua do Sol, 120 - Boa Vista" and the app "Rua do Sol · 120 · Boa Vista". */
export function parseAddress(typed: string) {
  const [first = '', ...rest] = typed.split(/\s*[,;·\n]\s*|\s+[-–]\s+/).filter(Boolean);
  const isNumber = (part: string) => /^(?:n\S{0,2}\s*)?\d{1,6}\s?[a-z]?$/i.test(part);
  const inStreet = /^(.*\D)\s+(\d{1,6}[a-z]?)$/i.exec(first);
  const number = rest.find(isNumber)?.replace(/^\D+|\s/g, '') ?? inStreet?.[2] ?? '';
  return { street: inStreet?.[1] ?? first, number, others: rest.filter((part) => !isNumber(part)) };
}

/** The door of an address as somebody has confirmed it, or else the address as the map knows it. */
export function withConfirmedDoor(address: TownAddress, number: string): TownAddress {
  const { city, street, neighbourhood } = address;
  if (!number) return address;

  const door = db
    .select({ lat: confirmedAddresses.lat, lng: confirmedAddresses.lng })
    .from(confirmedAddresses)
    .where(
      and(
        eq(confirmedAddresses.city, city),
        eq(confirmedAddresses.street, street),
        eq(confirmedAddresses.number, number),
        eq(confirmedAddresses.neighbourhood, neighbourhood),
      ),
    )
    .orderBy(desc(confirmedAddresses.confirmed_at))
    .limit(20)
    .all()
    .find((place) => distanceKm(place, address) < MAX_CORRECTION_KM);
  return door ? { ...address, ...door, number, precision: 'numero' } : address;
}

/** Remembers where somebody has put the pin of an address, for everybody; so it counts only beside that very street. */
export function confirmAddress(account_sub: string, { lat, lng, ...address }: Omit<TownAddress, 'precision'>) {
  const street = streetBeside({ lat, lng }, address.street);
  if (!street) return false;
  const door = { lat, lng, confirmed_at: Date.now() };
  db.insert(confirmedAddresses)
    .values({ account_sub, ...address, street, ...door })
    .onConflictDoUpdate({
      target: [
        confirmedAddresses.account_sub,
        confirmedAddresses.city,
        confirmedAddresses.street,
        confirmedAddresses.number,
        confirmedAddresses.neighbourhood,
      ],
      set: door,
    })
    .run();
  return true;
}

/**
 * Where a typed address lies, such as "Rua do Sol, 120, Boa Vista"; nothing when it names no street of the city. Names
 * return all over a city: the place nearest to `near` is meant, or else to the middle of the city.
 */
export function locateAddress(typed: string, city: string, near?: Point): TownAddress | undefined {
  const { street, number, others } = parseAddress(typed);
  const options = { city, near, whole: true, limit: 1 };
  for (const neighbourhood of [...others, undefined]) {
    const [found] = findAddresses({ street, number, neighbourhood }, options);
    if (found) return withConfirmedDoor(found, number);
  }
}
