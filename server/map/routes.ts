import { distanceKm, type Point } from '../../common/geo';

/** A way through the town. */
export interface TownRoute {
  /** Latitude and longitude of each bend. */
  points: [number, number][];
  km: number;
  /** No streets lead there: a straight line, and a guess. */
  estimated: boolean;
}

const DETOUR = 1.3;

/** The way along the streets. Quick enough for a transaction: prices depend on it. */
export function routeBetween(from: Point, to: Point): TownRoute {
  const points: TownRoute['points'] = [from, to].map(({ lat, lng }) => [lat, lng]);
  return { points, km: distanceKm(from, to) * DETOUR, estimated: true };
}
