import { EVENT_DURATION_MS } from '../../../common/events';
import { serverNow } from '../../shell/net/clock';
import { rideAddress, traziTemPonto } from '../../trazi';
import type { Evento } from '../records';

/** The address that asks for a ride to an event; empty where nobody said where it is. */
export const rideUrl = ({ place, lat, lng, city, title }: Pick<Evento, 'place' | 'lat' | 'lng' | 'city' | 'title'>) =>
  place.trim() || traziTemPonto(lat, lng) ? rideAddress(place, { lat, lng, cidade: city, rotulo: title }) : '';

/** Whether an event has ended; one without a date is still to come. */
export const isOver = ({ starts_at }: Pick<Evento, 'starts_at'>) => starts_at > 0 && starts_at < serverNow() - EVENT_DURATION_MS;
