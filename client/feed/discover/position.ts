import { distanceKm, type Point } from '../../../common/geo';
import { getPosition, positionWithin } from '../../shell/device/position';

/** Where the device is, as Discover knows it. */
const DESCUBRA = {
  geo: null as Point | null,
  geoPedido: null as Promise<Point | null> | null,
};

const POSITION_WAIT_MS = 7000;

/** The device's position, or null where it isn't given. Concurrent callers share one request. */
export function descubraGeo(): Promise<Point | null> {
  if (DESCUBRA.geo) return Promise.resolve(DESCUBRA.geo);
  if (DESCUBRA.geoPedido) return DESCUBRA.geoPedido;
  const request = getPosition({ enableHighAccuracy: false, timeout: 6000, maximumAge: 300_000 }).then((point) => {
    if (point) DESCUBRA.geo = point; // a late one serves the next time
    return point;
  });
  const pending = positionWithin(request, POSITION_WAIT_MS).finally(() => {
    if (DESCUBRA.geoPedido === pending) DESCUBRA.geoPedido = null;
  });
  DESCUBRA.geoPedido = pending;
  return pending;
}

/** Asks the device anew. */
export function askPositionAgain() {
  DESCUBRA.geo = null;
  DESCUBRA.geoPedido = null;
  return descubraGeo();
}

/** Kilometres between two places, with one decimal. */
export const descubraDistancia = (from: Point, to: Point) => Math.round(distanceKm(from, to) * 10) / 10;
