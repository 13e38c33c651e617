import { deviceStorage } from '../device/storage';

/** The entry route of each app, with its tour. Inner screens start none. */
const ROTAS: Record<string, string> = {
  '/': 'praca',
  '/flash': 'flash',
  '/feira': 'feira',
  '/trazi': 'trazi',
  '/eventos': 'eventos',
  '/grupos': 'grupos',
  '/devu-vave': 'papo',
  '/profissionais': 'profissionais',
  '/radio': 'radio',
  '/vovovo': 'vovovo',
  '/vezoruvaveru': 'vezoruvaveru',
  '/transpor': 'transpor',
  '/transposicao': 'transpor',
};

export const tourOf = (path: string) => ROTAS[path];

const seenKey = (app: string) => `vorale.tour.v1.${app}`;

export const visto = (app: string) => deviceStorage.get(seenKey(app)) === '1';

export const marcar = (app: string) => deviceStorage.set(seenKey(app), '1');
