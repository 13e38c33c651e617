/** A place on the map, in degrees. */
export interface Point {
  lat: number;
  lng: number;
}

/** Where the device is, as Discover knows it. */
const DESCUBRA = {
  geo: null as Point | null,
  geoPedido: null as Promise<Point | null> | null,
};

/** Some people never answer the question for permission. Who waits for a position goes on without one after this time. */
const PATIENCE = 7000;

/** The device's position, or null where it isn't given. Whoever asks meanwhile waits for the same answer. */
export function descubraGeo(): Promise<Point | null> {
  if (DESCUBRA.geo || !('geolocation' in navigator)) return Promise.resolve(DESCUBRA.geo);
  if (DESCUBRA.geoPedido) return DESCUBRA.geoPedido;
  const asked = new Promise<Point | null>((resolve) => {
    window.setTimeout(() => resolve(null), PATIENCE);
    const keep = ({ coords }: GeolocationPosition) => {
      DESCUBRA.geo = { lat: coords.latitude, lng: coords.longitude }; // a late one serves the next time
      resolve(DESCUBRA.geo);
    };
    const options = { enableHighAccuracy: false, timeout: 6000, maximumAge: 300_000 };
    navigator.geolocation.getCurrentPosition(keep, () => resolve(null), options);
  });
  DESCUBRA.geoPedido = asked;
  void asked.then(() => {
    if (DESCUBRA.geoPedido === asked) DESCUBRA.geoPedido = null;
  });
  return asked;
}

/** Asks the device anew. */
export function askPositionAgain() {
  DESCUBRA.geo = null;
  DESCUBRA.geoPedido = null;
  return descubraGeo();
}

/** Kilometres between two places, with one decimal. */
export function descubraDistancia(from: Point, to: Point) {
  const rad = Math.PI / 180;
  const half = (a: number, b: number) => Math.sin(((b - a) * rad) / 2) ** 2;
  const h = half(from.lat, to.lat) + Math.cos(from.lat * rad) * Math.cos(to.lat * rad) * half(from.lng, to.lng);
  return Math.round(2 * 6371 * Math.asin(Math.sqrt(h)) * 10) / 10;
}
