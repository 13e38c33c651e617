import { createHash } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { compress } from 'hono/compress';
import type { GeoConfig } from '../../client/shell/records';
import type { TraziRota } from '../../client/trazi/records';
import { anybody } from '../accounts/access';
import { Refusal } from '../core/errors';
import type { Theme } from './drawing';
import { routeBetween } from './routes';

/** Drawing waits for the first map, so the server starts without it. */
const loadDrawing = () => import('./drawing');

let stamp = '';

/** Changes with the drawing, so that browsers can keep tiles for good and never mix old ones with new ones. */
async function drawingStamp() {
  const { drawTile } = await loadDrawing();
  stamp ||= createHash('sha256')
    .update([drawTile(5, 12, 16, 'light'), drawTile(12, 1650, 2140, 'dark'), drawTile(17, 52836, 68486, 'light')].join())
    .digest('hex')
    .slice(0, 10);
  return stamp;
}

const readPlace = (c: Context, end: 'from' | 'to') => {
  const [lat, lng] = [c.req.query(`${end}Lat`), c.req.query(`${end}Lng`)].map((part) => (part ? Number(part) : Number.NaN)) as [
    number,
    number,
  ];
  // The flat map ends before the poles do.
  if (!(Math.abs(lat) <= 85 && Math.abs(lng) <= 180)) throw new Refusal(400, 'Esse ponto não está no mapa.');
  return { lat, lng };
};

export const mapRoutes = new Hono()
  .get('/api/trazi/geo/config', anybody, async (c) =>
    c.json<GeoConfig>({
      ok: true,
      tiles: { urlTemplate: `/mapa/{theme}/{z}/{x}/{y}.svg?v=${await drawingStamp()}`, attribution: '© Voralê' },
    }),
  )

  .get('/api/trazi/route', anybody, (c) => {
    const { points, estimated } = routeBetween(readPlace(c, 'from'), readPlace(c, 'to'));
    return c.json<TraziRota>({ pontos: points, estimada: estimated });
  })

  .use('/mapa/*', compress())
  .get('/mapa/:theme{light|dark}/:zoom{\\d{1,2}}/:column{\\d{1,6}}/:row{\\d{1,6}\\.svg}', anybody, async (c) => {
    const [zoom, column, row] = [c.req.param('zoom'), c.req.param('column'), c.req.param('row')].map((part) =>
      Number.parseInt(part, 10),
    ) as [number, number, number];
    if (zoom > 19 || Math.max(column, row) >= 2 ** zoom) return c.notFound();
    const { drawTile } = await loadDrawing();
    return c.body(drawTile(zoom, column, row, c.req.param('theme') as Theme), 200, {
      'content-type': 'image/svg+xml',
      'cache-control': 'public, max-age=31536000, immutable',
    });
  });
