import { borders, coasts, highways, places, rivers } from './atlas';

/** A point in Web Mercator: metres east and north of 0, 0. */
export interface Point {
  x: number;
  y: number;
}

export interface Box {
  west: number;
  south: number;
  east: number;
  north: number;
}

const EARTH_RADIUS_M = 6_378_137;
/** From the middle of the flat map to each of its sides. */
const HALF_WORLD_M = Math.PI * EARTH_RADIUS_M;

export const toFlat = (longitude: number, latitude: number): Point => ({
  x: (longitude / 180) * HALF_WORLD_M,
  y: EARTH_RADIUS_M * Math.log(Math.tan((latitude / 360 + 0.25) * Math.PI)),
});

/** A number from 0 to 1 that looks like noise, and is the same each time for the same whole numbers. */
export function noise(...seed: number[]) {
  let mix = 0x2545f491;
  for (const number of seed) {
    mix = Math.imul(mix ^ number, 0x9e3779b1);
    mix ^= mix >>> 15;
  }
  mix = Math.imul(mix, 0x85ebca6b);
  return ((mix ^ (mix >>> 13)) >>> 0) / 2 ** 32;
}

export const toDegrees = ({ x, y }: Point) => ({
  lat: (Math.atan(Math.exp(y / EARTH_RADIUS_M)) / Math.PI) * 360 - 90,
  lng: (x / HALF_WORLD_M) * 180,
});

export const between = (a: Point, b: Point, part: number): Point => ({ x: a.x + (b.x - a.x) * part, y: a.y + (b.y - a.y) * part });

const readPlace = (pair: string) => toFlat(...(pair.split(',').map(Number) as [number, number]));
const readLine = (text: string) => text.trim().split(/\s+/).map(readPlace);
const readLines = (text: string) => text.split('\n\n').map(readLine);

/** Gives a line of few points the bends that nature would, without corners. A closed one goes on from its end to its start. */
function wind(line: Point[], closed = false) {
  const after = (some: Point[], i: number) => some[i + 1] ?? (closed ? some[0] : undefined);
  const cutCorners = (some: Point[]) =>
    some.flatMap((a, i) => {
      const b = after(some, i);
      return b ? [between(a, b, 0.25), between(a, b, 0.75)] : [a];
    });
  return cutCorners(cutCorners(cutCorners(line.flatMap((a, i) => [a, ...bendsBetween(a, after(line, i), 3)]))));
}

function bendsBetween(a: Point, b: Point | undefined, depth: number): Point[] {
  if (!b || !depth || Math.hypot(b.x - a.x, b.y - a.y) < 900) return [];
  const aside = (noise(Math.round(a.x), Math.round(b.y), depth) - 0.5) * 0.24;
  const middle = { x: (a.x + b.x) / 2 + (b.y - a.y) * aside, y: (a.y + b.y) / 2 - (b.x - a.x) * aside };
  return [...bendsBetween(a, middle, depth - 1), middle, ...bendsBetween(middle, b, depth - 1)];
}

/** A stretch of a river, with its width in metres. */
export interface River {
  name: string;
  width: number;
  course: Point[];
}

// Worked out when first needed: all the coasts together would be a third of the server's start.
const allShores = memoize(() => readLines(coasts).map((ring) => wind(ring, true)));
const allRivers = memoize((): River[] => rivers.map(([name, width, course]) => ({ name, width, course: wind(readLine(course)) })));
export const frontiers = memoize(() => readLines(borders).map((line) => wind(line)));
export const longRoads = memoize(() => readLines(highways).map((line) => wind(line)));

export const cityPlaces = Object.entries(places).map(([slug, [longitude, latitude, reach]], i) => {
  /** How far the city reaches in a direction: it ends raggedly. */
  const reachTo = (angle: number) => reach * 1000 * (1 + 0.16 * Math.sin(3 * angle + i) + 0.09 * Math.sin(7 * angle + 2 * i));
  return { slug, centre: toFlat(longitude, latitude), reachTo };
});

/** The middle of a city, by its slug. */
export const centreOf = (city: string) => cityPlaces.find(({ slug }) => slug === city)?.centre;

export const inCity = ({ x, y }: Point) =>
  cityPlaces.some(({ centre, reachTo }) => Math.hypot(x - centre.x, y - centre.y) < reachTo(Math.atan2(y - centre.y, x - centre.x)));

export const grow = ({ west, south, east, north }: Box, by: number): Box => ({
  west: west - by,
  south: south - by,
  east: east + by,
  north: north + by,
});

export const isIn = ({ x, y }: Point, { west, south, east, north }: Box) => x >= west && x <= east && y >= south && y <= north;

/** Whether some of an outline may lie in a box. */
export const mayShow = ({ west, south, east, north }: Box, outline: Point[]) =>
  outline.some(({ x }) => x >= west) &&
  outline.some(({ x }) => x <= east) &&
  outline.some(({ y }) => y >= south) &&
  outline.some(({ y }) => y <= north);

/** What of an outline lies in a box. Along the sides of the box the result is closed. */
function clip(ring: Point[], { west, south, east, north }: Box) {
  const sides = [(p: Point) => p.x - west, (p: Point) => east - p.x, (p: Point) => p.y - south, (p: Point) => north - p.y];
  return sides.reduce((rest, depth) => {
    const kept: Point[] = [];
    let last = rest.at(-1) as Point;
    for (const point of rest) {
      const [from, to] = [depth(last), depth(point)];
      if (from < 0 !== to < 0) kept.push(between(last, point, from / (from - to)));
      if (to >= 0) kept.push(point);
      last = point;
    }
    return kept;
  }, ring);
}

/** The stretches of a line that may be seen in a box. */
export function stretchesIn({ west, south, east, north }: Box, line: Point[]) {
  const found: Point[][] = [];
  let open = false;
  for (const [i, b] of line.entries()) {
    const a = line[i - 1];
    if (!a) continue;
    const seen = Math.max(a.x, b.x) >= west && Math.min(a.x, b.x) <= east && Math.max(a.y, b.y) >= south && Math.min(a.y, b.y) <= north;
    if (seen && open) found.at(-1)?.push(b);
    else if (seen) found.push([a, b]);
    open = seen;
  }
  return found;
}

/**
 * Caches results by their arguments, whole numbers of up to twenty bits. What was used lately stays when the cache is full: all
 * tiles are cut out of a few large ones, and cutting those anew takes longer than everything else.
 */
export function memoize<T>(make: (...key: number[]) => T, most = 1500) {
  let recent = new Map<number, T>();
  let former = new Map<number, T>();
  return (...key: number[]) => {
    const name = key.reduce((sum, part) => sum * 2 ** 20 + part, 0);
    let thing = recent.get(name);
    if (thing === undefined) {
      thing = former.get(name) ?? make(...key);
      if (recent.size >= most) [former, recent] = [recent, new Map()];
      recent.set(name, thing);
    }
    return thing;
  };
}

/** The part of the flat map that a tile shows. */
export function tileBox(zoom: number, column: number, row: number): Box {
  const size = (2 * HALF_WORLD_M) / 2 ** zoom;
  return {
    west: column * size - HALF_WORLD_M,
    east: (column + 1) * size - HALF_WORLD_M,
    north: HALF_WORLD_M - row * size,
    south: HALF_WORLD_M - (row + 1) * size,
  };
}

/** Land and rivers in a tile and close around it. Each tile looks only through what the one above it has found. */
export const landIn = memoize((zoom, column, row): { shores: Point[][]; rivers: River[] } => {
  const above = zoom > 0 ? landIn(zoom - 1, column >> 1, row >> 1) : { shores: allShores(), rivers: allRivers() };
  const tile = tileBox(zoom, column, row);
  const box = grow(tile, Math.max(100, (tile.east - tile.west) / 4));
  return {
    shores: above.shores.map((ring) => clip(ring, box)).filter((ring) => ring.length),
    rivers: above.rivers.flatMap((river) => stretchesIn(grow(box, river.width), river.course).map((course) => ({ ...river, course }))),
  };
});

/** Land and rivers around a place: in a tile of some 600 metres, or in a larger one. */
function landAround({ x, y }: Point, zoom = 16) {
  const size = (2 * HALF_WORLD_M) / 2 ** zoom;
  return landIn(zoom, Math.floor((x + HALF_WORLD_M) / size), Math.floor((HALF_WORLD_M - y) / size));
}

/** Land lies inside an outline; an outline inside another one is a lake. */
export function onLand(place: Point) {
  let inside = false;
  for (const ring of landAround(place).shores) {
    let a = ring.at(-1) as Point;
    for (const b of ring) {
      if (a.y > place.y !== b.y > place.y && place.x < a.x + ((b.x - a.x) * (place.y - a.y)) / (b.y - a.y)) inside = !inside;
      a = b;
    }
  }
  return inside;
}

/** Streets cross a brook as if it were not there; a river has bridges for avenues only. */
export const isBrook = ({ width }: Pick<River, 'width'>) => width < 50;

/** A river's banks belong to it. */
export const inRiver = (place: Point) =>
  landAround(place).rivers.some((river) => !isBrook(river) && distance(place, river.course) < river.width / 2 + 10);

export const isDry = (place: Point) => onLand(place) && !inRiver(place);

/** Whether there is nothing but land as far as `reach`, which is a kilometre at most. */
export function isInland(place: Point, reach: number) {
  const { shores, rivers } = landAround(place, 13);
  return isDry(place) && [...shores, ...rivers.map(({ course }) => course)].every((line) => distance(place, line) > reach);
}

/** How far a place is from a line. */
function distance({ x, y }: Point, line: Point[]) {
  let least = Number.POSITIVE_INFINITY;
  let a = line[0] as Point;
  for (const b of line) {
    const [dx, dy] = [b.x - a.x, b.y - a.y];
    const part = Math.max(0, Math.min(1, ((x - a.x) * dx + (y - a.y) * dy) / (dx * dx + dy * dy || 1)));
    least = Math.min(least, Math.hypot(x - a.x - part * dx, y - a.y - part * dy));
    a = b;
  }
  return least;
}

/** Where rivers bear their names. */
export const riverNames = memoize(() =>
  allRivers().flatMap(({ name, width, course }) =>
    course.flatMap((b, i) => {
      const a = course[i - 1];
      return a && i % 128 === 64 ? [{ name, width, a, b }] : [];
    }),
  ),
);
