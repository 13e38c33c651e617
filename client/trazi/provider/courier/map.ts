import type { Map as LeafletMap, Polyline } from 'leaflet';
import { isPlace } from '../../../../common/geo';
import { inQuotes } from '../../../../common/text';
import { garantirBibliotecaMapa } from '../../../shell/map';
import type { PainelEntregador } from '../../records';
import { dinheiro } from '../format';
import { drawMarks, framePoints, type Mark, mapaEm } from '../map';
import { posicaoAtual, wasLocated } from '../position';

let map: LeafletMap | null = null;
let line: Polyline | undefined;
/** What the map was framed for. Until that changes, the courier moves it. */
let ultimoZoomEnt = '';

/** Shows the courier, the way of the delivery in hand, and the stores that wait for somebody. */
export async function iniciarMapaEntregador({ atual, disponiveis = [] }: PainelEntregador, forcarZoom = false) {
  await garantirBibliotecaMapa(); // the panel does not wait for it
  map ??= mapaEm('par-map');
  if (!map) return;
  const marks: Mark[] = disponiveis
    .filter(({ pontoLoja }) => isPlace(pontoLoja))
    .map(({ code, pontoLoja, store, entrega }) => ({
      key: code,
      at: pontoLoja,
      look: 'origem',
      label: `${inQuotes(store || 'Comércio')} · ${dinheiro(entrega)}`,
    }));
  const ends: Mark[] = [];
  if (atual && isPlace(atual.pontoLoja))
    ends.push({ key: atual.code, at: atual.pontoLoja, look: 'origem', label: `Retirar · ${atual.store || 'comércio'}` });
  if (atual && isPlace(atual.pontoCliente)) ends.push({ key: atual.code, at: atual.pontoCliente, look: 'dest', label: 'Entregar aqui' });
  const here = posicaoAtual();
  drawMarks(map, [...marks, ...ends, ...(here ? [{ key: 'entregador', at: here, look: 'moto', label: 'Você' } as const] : [])]);
  line ??= window.L?.polyline([], { weight: 4, dashArray: '6 8', interactive: false }).addTo(map);
  line?.setLatLngs(ends.length === 2 ? ends.map(({ at }) => at) : []);

  const key = `${atual?.code ?? ''}:${disponiveis.length}:${wasLocated()}`;
  if (!forcarZoom && key === ultimoZoomEnt) return;
  ultimoZoomEnt = key;
  framePoints(map, [...marks, ...ends].map(({ at }) => at).concat(here ?? []));
}
