import { readFileSync } from 'node:fs';
import { cityOf } from '../accounts/cities';
import {
  type Box,
  between,
  cityPlaces,
  frontiers,
  grow,
  isBrook,
  isIn,
  landIn,
  longRoads,
  mayShow,
  noise,
  onLand,
  type Point,
  type River,
  riverNames,
  stretchesIn,
  tileBox,
} from './land';
import { mainRoadsIn, type Quarter, quartersIn, type Street } from './plan';

export type Theme = 'light' | 'dark';

/** The width and height of a tile, in pixels. One more is drawn, so that tiles overlap where screens divide pixels. */
const TILE_PX = 256;

/** The app's own map colours, by day and by night. */
const colours = Object.fromEntries(
  Array.from(
    readFileSync('client/shell/styles/tokens.css', 'utf8').matchAll(/--map-(\w+): light-dark\((#\w+), (#\w+)\)/g),
    ([, name, light, dark]) => [name, { light, dark }],
  ),
) as Record<string, Record<Theme, string>>;

/** By rank: the width of streets in metres, the least that is drawn of it, and the zoom from which they bear their names. */
const STREETS = [
  { width: 9, least: 0.8, named: 18 },
  { width: 11, least: 1, named: 17 },
  { width: 19, least: 1.5, named: 15 },
  { width: 25, least: 2.3, named: 15 },
  { width: 30, least: 2.6, named: 15 },
];

/** Draws one tile of the map. What is drawn depends on the place alone, so it goes on in the next tile without a seam. */
export function drawTile(zoom: number, column: number, row: number, theme: Theme) {
  const box = tileBox(zoom, column, row);
  const scale = TILE_PX / (box.east - box.west); // pixels in a metre
  const near = grow(box, 20 / scale);
  const wide = grow(box, 90 / scale); // a name that is written there may reach into this tile
  const { fill, stroke, write, writeAlong } = penFor(box, scale, theme);

  const { shores, rivers } = landIn(zoom, column, row);
  const quarters = zoom > 13 ? quartersIn(zoom > 14 ? wide : near) : [];
  const streets = zoom > 13 ? quarters.flatMap((quarter) => quarter.streets) : zoom > 10 ? mainRoadsIn(near, zoom > 12 ? 2 : 3) : [];

  const towns = zoom > 13 ? quarters.filter(({ neighbourhood }) => neighbourhood).map(({ outline }) => outline) : cityOutlines;
  const blocks = zoom > 16 ? quarters.flatMap((quarter) => quarter.blocks).filter(([corner]) => isIn(corner, grow(box, 140))) : [];
  const parks = quarters.flatMap(({ park }) => park ?? []);

  /** From far above, a road is hardly lighter than the ground: an edge tells them apart. */
  const edged = (width: number, paths: Point[][]) =>
    (zoom < 14 && width >= 2 ? `<g opacity=".3">${stroke('text', width + 1, paths)}</g>` : '') + stroke('avenue', width, paths);
  const roads = (rank: number) => {
    const { width, least } = STREETS[rank] as (typeof STREETS)[0];
    const paths = streets.filter((street) => street.rank === rank).map(({ path }) => path);
    return (rank > 1 ? edged : stroke.bind(null, 'road'))(Math.max(least, width * scale), paths);
  };
  const water = (found: River[]) => [
    ...found.map(({ width, course }) => (zoom > 12 && !isBrook({ width }) ? stroke('road', (width + 24) * scale, [course]) : '')),
    ...found.map(({ width, course }) => stroke('water', Math.max(width > 300 ? 1.2 : 0.7, width * scale), [course])),
  ];
  const beaches = shores.map((ring) => [...ring, ring[0] as Point]);

  const ground = [
    fill('block', towns),
    fill('land', blocks.flatMap(houses)),
    fill(
      'park',
      parks.map(({ outline }) => outline),
    ),
    ...water(rivers.filter(isBrook)),
    ...(zoom > 14 ? [roads(0), roads(1)] : []),
    ...water(rivers.filter((river) => !isBrook(river))),
    ...[2, 3, 4].map(roads),
    zoom > 10 ? stroke('avenue', 60 * scale, beaches) : edged(2, longRoads()),
    fill('water', [corners(near), ...shores], 'evenodd'),
    zoom < 9 ? stroke('text', 0.5, frontiers()) : '',
  ];

  const riversHere = riverNames().filter(({ width, a }) => width * scale > 9 && isIn(a, wide) && onLand(a));
  const neighbourhoods = zoom < 17 ? [...new Set(quarters.flatMap(({ neighbourhood }) => neighbourhood ?? []))] : [];
  const cities = zoom > 3 && zoom < 14 ? citiesApart(75 / scale) : [];
  const names = [
    ...riversHere.map(({ name, a, b }) => writeAlong(name, a, b)),
    ...streets.flatMap((street) => namePlaces(street, zoom, scale).map(([a, b]) => writeAlong(street.name, a, b))),
    ...neighbourhoods.map(({ name, heart }) => (heart ? write(name, heart, zoom > 14 ? 14 : 12) : '')),
    ...parks.map(({ name, outline }) => (zoom > 15 ? write(name, middleOf(outline), 11) : '')),
    ...cities.map(({ slug, centre }) => write(cityOf(slug)?.name ?? '', centre, zoom > 6 ? 17 : 13)),
  ];
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${TILE_PX + 1}" height="${TILE_PX + 1}" stroke-linejoin="round" stroke-linecap="round">
${fill('land', [corners(near)])}${ground.join('')}
<g fill="${colours.text?.[theme]}" stroke="${colours.land?.[theme]}" stroke-width="3" paint-order="stroke" text-anchor="middle" font-weight="600" font-family="Plus Jakarta Sans,system-ui,sans-serif">${names.join('')}</g></svg>`;
}

/** Draws places of the flat map as they lie in a box. What cannot be seen there is left out. */
function penFor(box: Box, scale: number, theme: Theme) {
  const dot = ({ x, y }: Point) => `${((x - box.west) * scale).toFixed(1)} ${((box.north - y) * scale).toFixed(1)}`;
  /** Points that would fall together are left out. */
  const trace = (line: Point[]) => {
    let last = line[0] as Point;
    const seen = line.filter((point, i) => {
      const kept = i === 0 || i === line.length - 1 || Math.abs(point.x - last.x) + Math.abs(point.y - last.y) > 1 / scale;
      if (kept) last = point;
      return kept;
    });
    return `M${seen.map(dot).join('L')}`;
  };
  const write = (text: string, place: Point, size: number, turn = 0) =>
    isIn(place, grow(box, 90 / scale))
      ? `<text transform="translate(${dot(place)})rotate(${turn.toFixed(1)})" font-size="${size}" dy=".35em">${text}</text>`
      : '';

  return {
    fill(colour: string, shapes: Point[][], rule = 'nonzero') {
      const seen = shapes.filter((shape) => mayShow(box, shape));
      return seen.length ? `<path fill="${colours[colour]?.[theme]}" fill-rule="${rule}" d="${seen.map(trace).join('Z')}Z"/>` : '';
    },
    stroke(colour: string, width: number, lines: Point[][]) {
      const seen = lines.flatMap((line) => stretchesIn(grow(box, (width / 2 + 2) / scale), line));
      const look = `fill="none" stroke="${colours[colour]?.[theme]}" stroke-width="${width.toFixed(1)}"`;
      return seen.length ? `<path ${look} d="${seen.map(trace).join('')}"/>` : '';
    },
    write,
    /** Writes along a line, never upside down. */
    writeAlong(text: string, a: Point, b: Point) {
      const turn = (Math.atan2(a.y - b.y, b.x - a.x) * 180) / Math.PI;
      return write(text, between(a, b, 0.5), 11, turn > 90 ? turn - 180 : turn < -89 ? turn + 180 : turn);
    },
  };
}

const corners = ({ west, south, east, north }: Box): Point[] => [
  { x: west, y: south },
  { x: east, y: south },
  { x: east, y: north },
  { x: west, y: north },
];

const middleOf = (outline: Point[]) => {
  const half = outline.length / 2;
  return between(outline[0] as Point, outline[half] as Point, 0.5);
};

const cityOutlines = cityPlaces.map(({ centre, reachTo }) =>
  Array.from({ length: 90 }, (_, i) => {
    const angle = (i * Math.PI) / 45;
    return { x: centre.x + reachTo(angle) * Math.cos(angle), y: centre.y + reachTo(angle) * Math.sin(angle) };
  }),
);

/** Cities whose names have room: the first of those that lie close together. */
const citiesApart = (room: number) =>
  cityPlaces.filter(
    ({ centre }, i) => !cityPlaces.slice(0, i).some((other) => Math.hypot(centre.x - other.centre.x, centre.y - other.centre.y) < room),
  );

/** Between which crossings a street bears its name: never on a crossing, and the more often the closer one looks. */
function namePlaces({ name, rank, path }: Street, zoom: number, scale: number) {
  const [start, end] = [path[0] as Point, path.at(-1) as Point];
  const length = Math.hypot(end.x - start.x, end.y - start.y) * scale;
  const crowded = zoom < 17 && (length < name.length * 7 || noise(Math.round(start.x), Math.round(start.y)) < 0.5);
  if (crowded || zoom < (STREETS[rank]?.named ?? 0)) return [];
  const every = Math.min(8, 2 ** (20 - zoom));
  return path.flatMap((a, i) => {
    const b = path[i + 1];
    return b && i % every === every / 2 - 1 ? [[a, b] as const] : [];
  });
}

/** Houses stand along two sides of a block. */
function houses([a, b, c, d]: Quarter['blocks'][number]) {
  const on = (x: number, y: number) => between(between(a, b, x), between(d, c, x), y);
  const seed = [Math.round(a.x), Math.round(a.y)];
  return [0.14, 0.54].flatMap((south, row) => {
    const count = 3 + Math.floor(noise(...seed, row) * 3);
    return Array.from({ length: count }, (_, i) => {
      const [west, east] = [0.14 + (i * 0.72) / count, 0.14 + ((i + 0.88) * 0.72) / count];
      const north = south + 0.32 - noise(...seed, row, i) * 0.12;
      return [on(west, south), on(east, south), on(east, north), on(west, north)];
    });
  });
}
