import type { Map as LeafletMap, Polyline } from 'leaflet';
import { isPlace } from '../../../../common/geo';
import { garantirBibliotecaMapa } from '../../../shell/map';
import { dinheiro } from '../format';
import { drawMarks, framePoints, type Mark, mapaEm } from '../map';
import { posicaoAtual, wasLocated } from '../position';
import type { DriverPanel } from './state';

let mapa: LeafletMap | null = null;
let line: Polyline | undefined;
/** What the map was framed for. Until that changes, the driver moves it. */
let ultimoZoomMot = '';

/** Shows the driver, the rides on offer and the ride in hand. */
export async function iniciarMapaMotorista({ disponiveis, motorista, atual }: DriverPanel, forcarZoom = false) {
  await garantirBibliotecaMapa(); // the panel does not wait for it
  mapa ??= mapaEm('mot-map');
  if (!mapa) return;
  const marks: Mark[] = disponiveis
    .filter(({ origin }) => isPlace(origin))
    .map(({ code, origin, from, price }) => ({ key: code, at: origin, look: 'dest', label: `${from} · ${dinheiro(price)}` }));
  const here = posicaoAtual() ?? motorista.posicao;
  if (isPlace(here)) marks.push({ key: 'motorista', at: here, look: 'carro', label: 'Você' });
  const ends = atual && isPlace(atual.origin) && isPlace(atual.destination) ? [atual.origin, atual.destination] : [];
  const [origin, destination] = ends;
  if (atual && origin && destination)
    marks.push(
      { key: atual.code, at: origin, look: 'origem', label: 'Embarque' },
      { key: `${atual.code} fim`, at: destination, look: 'dest', label: 'Destino' },
    );
  drawMarks(mapa, marks);
  line ??= window.L?.polyline([], { weight: 4, dashArray: '6 8', interactive: false }).addTo(mapa);
  line?.setLatLngs(ends);

  const key = `${atual?.code ?? ''}:${disponiveis.length}:${wasLocated()}`;
  if (!forcarZoom && key === ultimoZoomMot) return;
  ultimoZoomMot = key;
  framePoints(
    mapa,
    marks.map(({ at }) => at),
  );
}
