import { eventEnd } from '../../../common/events';
import { serverNow } from '../../shell/net/clock';
import { rideAddress, traziTemPonto } from '../../trazi';
import type { Evento } from '../records';

/** The address that asks for a ride to an event; empty where nobody said where it is. */
export const rideUrl = ({ place, lat, lng, city, title }: Pick<Evento, 'place' | 'lat' | 'lng' | 'city' | 'title'>) =>
  place.trim() || traziTemPonto(lat, lng) ? rideAddress(place, { lat, lng, cidade: city, rotulo: title }) : '';

export const isOver = (event: Pick<Evento, 'starts_at' | 'valid_until'>) => eventEnd(event) < serverNow();
