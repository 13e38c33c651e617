import { distanceKm, type Point as Place } from '../../common/geo';
import { between, cityPlaces, inCity, inRiver, isDry, type Point, toDegrees, toFlat } from '../../server/map/land';
import { quartersIn } from '../../server/map/plan';
import { routeBetween } from '../../server/map/routes';
import { expect, test } from '../support/fixtures';
import { seededRandom } from '../support/random';

const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y);

/** How far a stretch of the way is from a stretch of street. */
const aside = (way: [Point, Point], [a, b]: [Point, Point]) =>
  Math.max(...way.map((place) => distance(a, place) + distance(place, b) - distance(a, b)));

/** The street, avenue or road along which a stretch of the way leads. */
const streetAlong = (way: [Point, Point]) =>
  quartersIn({ west: way[0].x, east: way[0].x, south: way[0].y, north: way[0].y })
    .flatMap(({ streets }) => streets)
    .find(({ path }) => path.some((b, n) => n > 0 && aside(way, [path[n - 1] as Point, b]) < 0.5));

for (const slug of ['recife-pe', 'salvador-ba', 'sao-paulo-sp', 'porto-alegre-rs']) {
  test(`ways through ${slug} keep to its streets and bridges`, () => {
    const random = seededRandom();
    const { centre } = cityPlaces.find((city) => city.slug === slug) as (typeof cityPlaces)[0];
    const somewhere = (): Place => {
      const place = { x: centre.x + (random() - 0.5) * 16_000, y: centre.y + (random() - 0.5) * 16_000 };
      return inCity(place) && isDry(place) ? toDegrees(place) : somewhere();
    };
    let found = 0;
    for (let n = 0; n < 12; n++) {
      const [from, to] = [somewhere(), somewhere()];
      const { points, km, estimated } = routeBetween(from, to);
      if (estimated) continue; // to an island
      found++;
      const places = points.map(([lat, lng]) => toFlat(lng, lat));
      for (const [i, b] of places.entries()) {
        const a = places[i - 1];
        if (!a || distance(a, b) < 0.5) continue;
        const street = streetAlong([a, b]);
        expect(street, `from ${points[i - 1]} to ${points[i]}`).toBeDefined();
        const wet = [0.1, 0.5, 0.9].map((part) => between(a, b, part)).filter((place) => !isDry(place));
        expect(street?.rank !== undefined && wet.every((place) => street.rank > 1 && inRiver(place)), `water at ${points[i]}`).toBe(true);
      }
      expect(km).toBeGreaterThan(distanceKm(from, to) - 0.8);
    }
    expect(found).toBeGreaterThan(6);
  });
}
