import { and, desc, eq } from 'drizzle-orm';
import { distanceKm, type Point } from '../../common/geo';
import { withoutAccents } from '../../common/text';
import { db } from '../core/db';
import { allNames, neighbourhoodNames } from './plan';
import { confirmedAddresses } from './schema';
import { begins, findAddresses, streetBeside, type TownAddress, wordsOf } from './streets';

export { nearestAddress, type TownAddress } from './streets';

/**
 * How far from where the map has an address its confirmed door can be: one person's mistake must not send everybody to the
 * other end of the street. Names return in a city, too.
 */
const MAX_CORRECTION_KM: Record<TownAddress['precision'], number> = { numero: 0.1, local: 0.1, interpolado: 0.3, rua: 0.7 };
/** Pins so near to each other say the same. */
const SAME_DOOR_KM = 0.03;

const MAX_NEIGHBOURHOODS = 3;

/** Those of an address's parts that name a neighbourhood. Nobody means more than a few. */
export const neighbourhoodsIn = (parts: string[]) =>
  [...new Set(parts.map(withoutAccents))]
    .flatMap((part) => neighbourhoodNames.find((name) => withoutAccents(name) === part) ?? [])
    .slice(0, MAX_NEIGHBOURHOODS);

/** In a hurry nobody types a comma: "rua do sol 120 boa vista". */
function splitNeighbourhood(part: string, i: number) {
  const end = i === 0 && neighbourhoodNames.find((name) => withoutAccents(part).endsWith(` ${withoutAccents(name)}`));
  if (!end || allNames.some((name) => begins(name, wordsOf(part)))) return [part]; // "Rua da Glória" is a whole name
  return [part.normalize().slice(0, -end.length).trim(), end];
}

/** In a hurry nobody types a comma before the flat either: "rua do sol 45 ap 301". */
const FLAT = /(?<=(?:^|\s)\d{1,6}[a-z]?)\s+(?=ap|bl|casa|fundos|loja|sala)/i;

/**
 * A typed address in its parts. People write "Rua do Sol, 120 - Boa Vista" and the app "Rua do Sol · 120 · Boa Vista"; "s/n"
 * is a house without a number.
 */
export function parseAddress(typed: string) {
  const [first = '', ...rest] = typed
    .replace(/\ss\/n\b/i, ',')
    .split(/\s*[,;·\n]\s*|\s+[-–]\s+/)
    .filter(Boolean)
    .flatMap(splitNeighbourhood)
    .flatMap((part) => part.split(FLAT));
  const isNumber = (part: string) => /^(?:n\S{0,2}\s*)?\d{1,6}\s?[a-z]?$/i.test(part);
  const inStreet = /^(.*\D)\s+(\d{1,6}[a-z]?)$/i.exec(first);
  const number = rest.find(isNumber)?.replace(/^\D+|\s/g, '') ?? inStreet?.[2] ?? '';
  return { street: inStreet?.[1] ?? first, number, others: rest.filter((part) => !isNumber(part)) };
}

/**
 * The door of an address as people have confirmed it, or else the address as the map knows it. Somebody's own pin counts
 * for them; of those of others the one on which most agree, and of these the newest. A door that the map knows is moved for
 * others only by two who agree: one may have tapped the map in passing.
 */
export function withConfirmedDoor(address: TownAddress, number: string, me?: string): TownAddress {
  const { city, street, neighbourhood } = address;
  if (!/\d/.test(number)) return address; // many houses of a street have none

  const doors = db
    .select({ sub: confirmedAddresses.account_sub, lat: confirmedAddresses.lat, lng: confirmedAddresses.lng })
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
    .filter((place) => distanceKm(place, address) < MAX_CORRECTION_KM[address.precision]);
  const agreeing = (door: Point) => doors.filter((other) => distanceKm(door, other) < SAME_DOOR_KM).length;
  const least = address.precision === 'numero' ? 2 : 1;
  const door =
    doors.find(({ sub }) => sub === me) ?? doors.filter((each) => agreeing(each) >= least).sort((a, b) => agreeing(b) - agreeing(a))[0];
  return door ? { ...address, lat: door.lat, lng: door.lng, number, precision: 'numero' } : address;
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
  const [found] = findAddresses({ street, number, neighbourhoods: neighbourhoodsIn(others) }, { city, near, whole: true, limit: 1 });
  return found && withConfirmedDoor(found, number);
}
