/** The front doors of the apps, each with its tour. Behind them nobody is stopped. */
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

/** For a device that keeps nothing. */
const vistosNaSessao = new Set<string>();
const keyOf = (app: string) => `vorale.tour.v1.${app}`;

export const visto = (app: string) => vistosNaSessao.has(app) || localStorage.getItem(keyOf(app)) === '1';

export function marcar(app: string) {
  vistosNaSessao.add(app);
  localStorage.setItem(keyOf(app), '1');
}
