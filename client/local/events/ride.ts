import type { Evento } from '../records';

const MAX_LABEL = 80;

/** Whether a pair is a place on the map: 0, 0 stands for an unknown one. */
const isPlace = (lat: number | null, lng: number | null) => Number.isFinite(lat) && Number.isFinite(lng) && (lat !== 0 || lng !== 0);

/** The address that asks for a ride to an event; empty where nobody said where it is. */
export function rideUrl({ place, lat, lng, city, title }: Pick<Evento, 'place' | 'lat' | 'lng' | 'city' | 'title'>) {
  const hasPoint = isPlace(lat, lng);
  if (!place.trim() && !hasPoint) return '';
  const query = new URLSearchParams();
  if (place.trim()) query.set('destino', place.trim());
  if (hasPoint) {
    query.set('destinoLat', Number(lat).toFixed(6));
    query.set('destinoLng', Number(lng).toFixed(6));
  }
  if (city) query.set('cidade', city);
  if (title) query.set('rotulo', [...title].slice(0, MAX_LABEL).join(''));
  return `/corrida?${query}`;
}
