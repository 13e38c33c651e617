import type { Point } from '../../common/geo';
import { chance } from '../demo/scenes/brushes';
import { centreOf, toDegrees } from '../map/land';
import { nearestAddress, neighbourhoodBox } from '../map/streets';

/** How far from the middle of its city something lies whose neighbourhood the map does not have. */
const REACH_M = 2500;
const TRIES = 20;

/** For the demo town: a place beside a street of a neighbourhood. */
export function placeIn(city: string, neighbourhood: string, seed: number): Point | undefined {
  const centre = centreOf(city);
  if (!centre) return;
  const corner = (side: 1 | -1) => toDegrees({ x: centre.x + side * REACH_M, y: centre.y + side * REACH_M });
  const [from, to] = neighbourhoodBox(neighbourhood, { city }) ?? [corner(-1), corner(1)];
  for (let i = 0; i < TRIES; i++) {
    const lat = from.lat + (to.lat - from.lat) * chance(seed + i, 1);
    const lng = from.lng + (to.lng - from.lng) * chance(seed + i, 2);
    const found = nearestAddress({ lat, lng });
    if (found?.city === city) return { lat: found.lat, lng: found.lng };
  }
}
