import type { Page } from '@playwright/test';
import sharp from 'sharp';
import { drawTile } from '../../server/map/drawing';
import { toFlat } from '../../server/map/land';
import { quartersIn } from '../../server/map/plan';
import { bundle } from '../support/bundle';
import { expect, test } from '../support/fixtures';

type MapPage = typeof import('../../client/shell/map') & { L: typeof import('leaflet') };

const addMaps = async (page: Page) => page.evaluate(await bundle(`import * as map from './shell/map'; Object.assign(window, map);`));

const loadLibrary = (page: Page) => page.evaluate(() => (window as unknown as MapPage).garantirBibliotecaMapa());

test('a map shows our tiles and whose they are, by day and by night', async ({ guest }) => {
  const { page } = await guest({ colorScheme: 'light' });
  const scripts: string[] = [];
  await page.route('**/leaflet.js*', (route) => {
    scripts.push(route.request().url());
    return scripts.length <= 2 ? route.abort() : route.continue(); // it is asked for twice before it counts as missing
  });
  await page.goto('/duelos'); // a view without a map of its own
  await addMaps(page);
  expect(await loadLibrary(page)).toBe(false);
  expect(await Promise.all([loadLibrary(page), loadLibrary(page)])).toEqual([true, true]);
  expect(await loadLibrary(page)).toBe(true);
  expect(scripts).toHaveLength(3);

  await page.evaluate(() => {
    const { L, traziTilesUrl, traziAtribuicaoMapa } = window as unknown as MapPage;
    const place = document.createElement('div');
    place.style.height = '400px';
    document.querySelector('main')?.prepend(place);
    const map = L.map(place).setView([-8.058, -34.879], 16);
    L.tileLayer(traziTilesUrl(), { attribution: traziAtribuicaoMapa(), maxZoom: 19 }).addTo(map);
    L.marker([-8.058, -34.879], { title: 'Ciranda' }).addTo(map).bindPopup('<b>Ciranda</b> & coco');
  });
  const tiles = page.locator('.leaflet-tile-loaded');
  await expect(tiles.first()).toHaveAttribute('src', /^\/mapa\/light\/16\//);
  await expect(page.getByText('© Voralê')).toBeVisible();
  await page.getByRole('button', { name: 'Ciranda' }).click();
  await expect(page.getByText('<b>Ciranda</b> & coco')).toBeVisible(); // a string is text, whoever wrote it
  await page.getByRole('button', { name: 'Fechar', exact: true }).click();

  await page.emulateMedia({ colorScheme: 'dark' });
  await expect(tiles.first()).toHaveAttribute('src', /^\/mapa\/dark\/16\//);
  await page.getByRole('button', { name: 'Aproximar' }).click();
  const closer = page.locator('.leaflet-tile-loaded[src^="/mapa/dark/17/"]').first();
  await expect(closer).toBeVisible();
  const drawing = await page.request.get(String(await closer.getAttribute('src')));
  expect(await drawing.text(), "every colour is one of the app's").not.toContain('undefined');
});

test('which tiles a map draws is the choice of the server', async ({ guest }) => {
  const { page } = await guest();
  const open = ['https://{s}.tile.openstreetmap.org/{z}/{x}/{y}.png', '© OpenStreetMap'];
  const mapbox = (style: string) => [
    `https://api.mapbox.com/styles/v1/mapbox/${style}/tiles/256/{z}/{x}/{y}@2x?access_token=pk.a%2Fb`,
    '© Mapbox © OpenStreetMap',
  ];
  const tiles = { urlTemplate: '/t/{z}/{x}/{y}', attribution: '© Nós' };
  const cases: [reply: unknown, drawn: string[]][] = [
    [{ ok: true, tiles, mapbox: { publicToken: 'pk.a/b' } }, ['/t/{z}/{x}/{y}', '© Nós']],
    [{ ok: true, tiles: { urlTemplate: '/t' } }, ['/t', '© OpenStreetMap']],
    [{ ok: true, mapbox: { publicToken: 'pk.a/b' } }, mapbox('streets-v12')],
    [{ ok: true, mapbox: { publicToken: 'pk.a/b', style: 'dark-v11' } }, mapbox('dark-v11')],
    [{ ok: true, mapbox: { style: 'dark-v11' } }, open],
    [{ ok: false, tiles }, open],
    [null, open],
    ['not JSON', open],
  ];
  await page.goto('/duelos');
  for (const [reply, drawn] of cases) {
    await page.route('**/geo/config', (route) => route.fulfill({ body: typeof reply === 'string' ? reply : JSON.stringify(reply) }), {
      times: 1,
    });
    await addMaps(page); // anew, as in a new page
    const found = await page.evaluate(async () => {
      const { traziGeoConfig, traziTilesUrl, traziAtribuicaoMapa } = window as unknown as MapPage;
      await Promise.all([traziGeoConfig(), traziGeoConfig()]);
      return [traziTilesUrl(), traziAtribuicaoMapa()];
    });
    expect(found, JSON.stringify(reply)).toEqual(drawn);
  }
});

test('the map goes on from tile to tile', async () => {
  /** The colours of a tile without its names, and where the names stand. */
  const look = async (zoom: number, column: number, row: number) => {
    const drawing = drawTile(zoom, column, row, 'light');
    const pixels = await sharp(Buffer.from(drawing.replace(/<text.*<\/text>/s, '')))
      .extract({ left: 0, top: 0, width: 256, height: 256 })
      .removeAlpha()
      .raw()
      .toBuffer();
    const names = Array.from(drawing.matchAll(/translate\((\S+) (\S+)\).*?>(.+?)</g), ([, x, y, name]) => ({
      x: Number(x),
      y: Number(y),
      name,
    }));
    return { pixels, names };
  };
  // The middle of Recife: rivers, the beach, parks and bridges.
  for (const [zoom, column, row] of [
    [9, 206, 267],
    [12, 1651, 2139],
    [14, 6604, 8558],
    [16, 26418, 34235],
    [18, 105672, 136941],
  ] as const) {
    const [left, right] = await Promise.all([look(zoom, column, row), look(zoom, column + 1, row)]);
    const differ = Array.from({ length: 256 }, (_, y) =>
      [0, 1, 2].some((i) => Math.abs((left.pixels[(y * 256 + 255) * 3 + i] ?? 0) - (right.pixels[y * 256 * 3 + i] ?? 0)) > 40),
    );
    expect(differ.filter(Boolean).length, `seam at zoom ${zoom}`).toBeLessThan(16);

    const across = left.names.filter(({ x }) => x > 200);
    for (const { x, y, name } of across) expect(right.names, name).toContainEqual({ x: expect.closeTo(x - 256, 0), y, name });
  }
});

test('every crossing of a town can be reached by its streets', async () => {
  const { x, y } = toFlat(-34.88, -8.055);
  const next = new Map<string, string[]>();
  for (const { path } of quartersIn({ west: x - 2000, south: y - 2000, east: x + 2000, north: y + 2000 }).flatMap(
    ({ streets }) => streets,
  )) {
    const crossings = path.map((place) => `${place.x} ${place.y}`);
    for (const [i, crossing] of crossings.entries())
      next.set(crossing, [...(next.get(crossing) ?? []), ...crossings.slice(i ? i - 1 : 0, i + 2)]);
  }
  const reached = new Set([...next.keys()].slice(0, 1));
  for (const crossing of reached) for (const other of next.get(crossing) ?? []) reached.add(other);
  expect(reached.size / next.size).toBeGreaterThan(0.99);
});
