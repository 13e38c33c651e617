import type { Point } from '../../../common/geo';
import { MINUTE_MS } from '../../../common/time';
import { get } from '../../shell/request';
import type { TraziRota } from '../records';

const MAX_AGE_MS = 10 * MINUTE_MS;
const MAX_ROUTES = 200;

/** The routes of this page, oldest first. */
const traziRotaLocal = new Map<string, { em: number; dados: TraziRota }>();

const keyOf = (...places: Point[]) => places.map(({ lat, lng }) => `${lat.toFixed(4)},${lng.toFixed(4)}`).join('>');

/** The way along the streets; null where none can be had. */
export async function traziRotaRuas(from: Point, to: Point): Promise<TraziRota | null> {
  const key = keyOf(from, to);
  const known = traziRotaLocal.get(key);
  if (known && Date.now() - known.em < MAX_AGE_MS) return known.dados;
  const query = new URLSearchParams(Object.entries({ fromLat: from.lat, fromLng: from.lng, toLat: to.lat, toLng: to.lng }).map(asText));
  const dados = await get<TraziRota>(`/api/trazi/route?${query}`).catch(() => null);
  if (!Array.isArray(dados?.pontos) || dados.pontos.length < 2) return null;
  traziRotaLocal.delete(key);
  traziRotaLocal.set(key, { em: Date.now(), dados });
  const [oldest] = traziRotaLocal.keys();
  if (traziRotaLocal.size > MAX_ROUTES && oldest) traziRotaLocal.delete(oldest);
  return dados;
}

const asText = ([name, value]: [string, number]) => [name, String(value)];
