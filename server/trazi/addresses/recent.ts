import { and, desc, eq } from 'drizzle-orm';
import type { TraziEnderecoRecente } from '../../../client/trazi/records';
import { distanceKm, type Point } from '../../../common/geo';
import { MINUTE_MS } from '../../../common/time';
import { db } from '../../core/db';
import { parseAddress } from '../../map/addresses';
import { confirmedAddresses } from '../../map/schema';
import { rides } from '../rides/schema';
import { areaLine } from './search';

const MAX_LISTED = 8;
const MAX_READ = 40;

/** Confirmations so close to each other are one pin that was still being moved. */
const isSamePin = (a: Visited, b: Visited) => Math.abs(a.at - b.at) < 5 * MINUTE_MS && distanceKm(a, b) < 0.3;
const isSameSpot = (a: Point, b: Point) => distanceKm(a, b) < 0.02;
const isSamePlace = (a: Visited, b: Visited) => (a.main === b.main && a.sub === b.sub) || isSameSpot(a, b);

type Visited = TraziEnderecoRecente & { at: number };

/** Where somebody has gone, and the doors that they have confirmed, newest first. */
export function recentPlaces(sub: string): TraziEnderecoRecente[] {
  const confirmed = db
    .select()
    .from(confirmedAddresses)
    .where(eq(confirmedAddresses.account_sub, sub))
    .orderBy(desc(confirmedAddresses.confirmed_at))
    .limit(MAX_READ)
    .all()
    .map(
      ({ street, number, neighbourhood, city, lat, lng, confirmed_at }): Visited => ({
        ...{ main: number ? `${street}, ${number}` : street, sub: areaLine(neighbourhood, city) },
        ...{ lat, lng, numero: number || undefined, precisao: 'pino', at: confirmed_at },
      }),
    )
    .filter((place, i, all) => !all.slice(0, i).some((later) => isSamePin(later, place)));
  const travelled = db
    .select()
    .from(rides)
    .where(and(eq(rides.client_sub, sub), eq(rides.status, 'concluida')))
    .orderBy(desc(rides.created_at))
    .limit(MAX_READ)
    .all()
    .map(({ to, destination_lat: lat, destination_lng: lng, created_at }): Visited => {
      const { street, number, others } = parseAddress(to);
      const main = number ? `${street}, ${number}` : street;
      const isConfirmed = confirmed.some((door) => isSameSpot(door, { lat, lng }));
      const precisao = isConfirmed ? 'pino' : 'local';
      return { main, sub: others.join(' · '), lat, lng, numero: number || undefined, precisao, at: created_at };
    });
  return [...confirmed, ...travelled]
    .sort((a, b) => b.at - a.at)
    .filter((place, i, all) => !all.slice(0, i).some((newer) => isSamePlace(newer, place)))
    .slice(0, MAX_LISTED)
    .map(({ at: _, ...place }) => place);
}
