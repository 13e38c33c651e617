import { isPlace } from '../../../../common/geo';
import { must } from '../../../shell/dom/query';
import { html, put } from '../../../shell/html';
import { get } from '../../../shell/request';
import { state } from '../../../shell/state';
import type { TraziEnderecoRecente, TraziSugestao } from '../../records';
import { traziEnquadrarPontos } from './map-layers';
import { showMessage } from './message';
import { type PointPrecision, splitNumber, watchPoint } from './points';
import { refuseQuoteTo } from './quote';
import { findAddress, isAmbiguous } from './search';
import { traziDefinirPonto } from './set-point';
import { traziDefinirModo, traziInputDe, traziNumDe } from './summary';
import { view } from './view';

const strip = must('#ride-to-recentes', view);
const input = traziInputDe('destino');
let places: TraziEnderecoRecente[] = [];

/** Offers the places that somebody has been to, so that a ride need not begin with typing. */
export async function traziCarregarRecentes() {
  const reply = state.user && (await get<{ itens?: TraziEnderecoRecente[] }>('/api/trazi/enderecos').catch(() => null));
  places = reply?.itens ?? [];
  put(
    strip,
    html`${places.map(({ main, sub }) => html`<button class="chip" type="button"><b>${main}</b>${sub && html`<span class="meta">${sub}</span>`}</button>`)}`,
  );
  strip.hidden = !places.length || input.value.trim().length >= 3;
}

const PRECISIONS: PointPrecision[] = ['numero', 'pino', 'local', 'interpolado'];

async function goToRecent({ main, precisao, lat, lng, ...place }: TraziEnderecoRecente) {
  if (!isPlace({ lat, lng })) return;
  const numero = place.numero || splitNumber(main).numero || 'S/N';
  input.value = main;
  traziNumDe('destino').value = numero;
  const known = precisao && PRECISIONS.includes(precisao) ? precisao : 'local';
  await traziDefinirPonto('destino', lat, lng, { rua: splitNumber(main).rua, numero, precisao: known });
  traziEnquadrarPontos();
  strip.hidden = true;
}

export function traziLigarRecentes() {
  strip.addEventListener('click', ({ target }) => {
    const chosen = places[[...strip.children].indexOf((target as Element).closest('button') as Element)];
    if (chosen) void goToRecent(chosen);
  });
  input.addEventListener('input', () => {
    if (input.value.trim().length >= 3) strip.hidden = true;
  });
  input.addEventListener('focus', () => {
    if (!input.value.trim()) strip.hidden = !places.length;
  });
}

/** Sets the destination that another screen has put into the address. Says whether it could. */
export async function traziAplicarDestinoDaUrl(query: URLSearchParams): Promise<boolean> {
  const address = query.get('destino')?.trim() ?? '';
  const cidade = query.get('cidade')?.trim() ?? '';
  const given = { lat: Number(query.get('destinoLat') ?? Number.NaN), lng: Number(query.get('destinoLng') ?? Number.NaN) };
  if (!address && !isPlace(given)) return false;
  const isUntouched = watchPoint('destino');
  const { rua, numero } = splitNumber(address);
  let found: TraziSugestao | undefined;
  let ambiguo = false;
  if (!isPlace(given)) {
    const reply = address.length >= 5 ? await findAddress({ q: address, cidade }).catch(() => null) : null;
    if (!isUntouched()) return false;
    found = reply?.suggestions[0];
    ambiguo = !!reply && isAmbiguous({}, reply);
    if (!found) {
      input.value = address;
      refuseQuoteTo(address);
      showMessage('Não achamos esse endereço no mapa. Toque no ponto exato do destino para ver o preço.', { about: 'destino' });
      return false;
    }
  }
  const { lat, lng } = found ?? given;
  await traziDefinirPonto('destino', lat, lng, { rua, numero: numero || found?.numero, precisao: found?.precisao, ambiguo });
  traziDefinirModo('origem');
  traziEnquadrarPontos();
  showMessage('');
  return true;
}
