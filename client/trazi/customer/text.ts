import type { Point } from '../../../common/geo';
import { formatReais } from '../../../common/money';

export { esc as traziEsc } from '../../shell/html';

export const traziId = <E extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as E | null;

/** Small letters without accents, to compare what people type. */
export const traziSemAcento = (text: string | null | undefined) =>
  (text ?? '')
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '');

/** An amount in reais. */
export const traziDinheiro = (reais: number | null | undefined) => formatReais(reais ?? 0);

/** Whether there is such a place: 0, 0 means that the server knows none. */
export function traziTemPonto(lat: unknown, lng: unknown) {
  if (lat === null || lng === null || lat === '' || lng === '') return false; // `Number` would make 0 of them
  const [north, east] = [Number(lat), Number(lng)];
  return Number.isFinite(north) && Number.isFinite(east) && (north !== 0 || east !== 0);
}

/** The same for a record that may be missing. */
export const isPlace = <P extends { lat?: number | null; lng?: number | null }>(place: P | null | undefined): place is P & Point =>
  !!place && traziTemPonto(place.lat, place.lng);
