import { isPlace } from '../../../common/geo';
import { truncate } from '../../../common/text';

const MAX_LABEL = 80;

interface DestinationDetails {
  lat?: number | null;
  lng?: number | null;
  cidade?: string;
  /** What awaits there: the title of an event or a listing. */
  rotulo?: string;
}

/** The address that asks for a ride to a place. */
export function rideAddress(destino: string, { cidade, rotulo, ...place }: DestinationDetails = {}) {
  const query = new URLSearchParams();
  if (destino.trim()) query.set('destino', destino.trim());
  if (isPlace(place)) {
    query.set('destinoLat', Number(place.lat).toFixed(6));
    query.set('destinoLng', Number(place.lng).toFixed(6));
  }
  if (cidade) query.set('cidade', cidade);
  if (rotulo) query.set('rotulo', truncate(rotulo, MAX_LABEL));
  return `/corrida?${query}`;
}
