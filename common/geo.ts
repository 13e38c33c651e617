/** A place on the map, in degrees. */
export interface Point {
  lat: number;
  lng: number;
}

const EARTH_RADIUS_KM = 6371;

/** Whether it is known where something is: 0, 0 stands for nowhere. */
export const isPlace = <P extends { lat?: number | null; lng?: number | null }>(place: P | null | undefined): place is P & Point =>
  Number.isFinite(place?.lat) && Number.isFinite(place?.lng) && !(place?.lat === 0 && place.lng === 0);

/** The part of town around a place, within some 800 m of it: what strangers read of where somebody is, or work out of it. */
export const roughPlace = ({ lat, lng }: Point): Point => ({ lat: Math.round(lat * 100) / 100, lng: Math.round(lng * 100) / 100 });

/** The great-circle distance. */
export function distanceKm(from: Point, to: Point) {
  const rad = Math.PI / 180;
  const haversine = (a: number, b: number) => Math.sin(((b - a) * rad) / 2) ** 2;
  const h = haversine(from.lat, to.lat) + Math.cos(from.lat * rad) * Math.cos(to.lat * rad) * haversine(from.lng, to.lng);
  return 2 * EARTH_RADIUS_KM * Math.asin(Math.sqrt(h));
}
