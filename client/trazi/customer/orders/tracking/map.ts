import type { Layer, Map as LeafletMap, Marker, Polyline } from 'leaflet';
import { isPlace, type Point } from '../../../../../common/geo';
import { must } from '../../../../shell/dom/query';
import { garantirBibliotecaMapa } from '../../../../shell/map';
import type { TraziOrder } from '../../../records';
import { DEFAULT_CENTRE, framePlaces, glideTo, isInHands, makeMap, traziTrackPino, traziTrackVeiculo } from '../../map';
import { traziRotaRuas } from '../../route';
import { panel, view } from './view';

/** The screen's map, made once. */
let map: LeafletMap | null = null;
/** The store, the customer and the way between them, and what they were drawn from. */
let ends: Layer[] = [];
let drawnEnds = '';
let courier: Marker | undefined;
let drawnCourier = '';
let framed = '';

async function traziPedidoMapaEl() {
  await garantirBibliotecaMapa();
  map ??= makeMap(must('#order-map-interactive', view), { center: DEFAULT_CENTRE, zoom: 13 });
  return map;
}

/** Draws where the order comes from, where it goes and who has it. Without the map's library there is nothing to draw on. */
export async function traziPedidoDesenhar(order: TraziOrder) {
  const target = await traziPedidoMapaEl().catch(() => null);
  if (!target) return;
  drawEnds(target, order);
  drawCourier(target, order);
  frame(target, [order.pontoLoja, order.pontoCliente, order.entregador?.posicao].filter(isPlace));
}

function drawEnds(target: LeafletMap, { store, pontoLoja, pontoCliente }: TraziOrder) {
  const key = JSON.stringify([store, pontoLoja, pontoCliente]);
  if (key === drawnEnds || !window.L) return;
  drawnEnds = key;
  for (const layer of ends) layer.remove();
  ends = [];
  if (isPlace(pontoLoja) && isPlace(pontoCliente)) {
    const line = window.L.polyline([pontoLoja, pontoCliente], { weight: 4, dashArray: '8, 10', opacity: 0.9 }).addTo(target);
    ends.push(line);
    void followStreets(line, pontoLoja, pontoCliente);
  }
  const pin = (place: Point | undefined, colour: string, hint: string) =>
    isPlace(place) &&
    ends.push(
      window.L?.marker(place, { icon: traziTrackPino(colour), alt: hint, keyboard: false })
        .bindTooltip(hint)
        .addTo(target) as Marker,
    );
  pin(pontoLoja, 'var(--ride-start)', store || 'Comércio');
  pin(pontoCliente, 'var(--ride-end)', 'Seu endereço');
}

async function followStreets(line: Polyline, from: Point, to: Point) {
  const route = await traziRotaRuas(from, to);
  if (!route || !ends.includes(line)) return;
  line.setLatLngs(route.pontos);
  if (!route.estimada) line.setStyle({ dashArray: '', weight: 5 });
}

function drawCourier(target: LeafletMap, { entregador, veiculo }: TraziOrder) {
  const position = entregador?.posicao;
  const name = entregador?.name || 'Entregador';
  const vehicle = entregador?.vehicle || veiculo;
  const key = isPlace(position) ? `${entregador?.sub} ${name} ${vehicle}` : '';
  if (key !== drawnCourier) {
    drawnCourier = key;
    courier?.remove();
    courier = undefined;
  }
  if (!isPlace(position)) return;
  courier ??= window.L?.marker(position, { icon: traziTrackVeiculo(vehicle), alt: name, keyboard: false, zIndexOffset: 1000 })
    .bindTooltip(name)
    .addTo(target);
  if (courier) glideTo(courier, position);
}

/** Brings the places into view when one of them has moved, but not while somebody looks around. */
function frame(target: LeafletMap, places: Point[]) {
  const key = JSON.stringify(places);
  if (key === framed || !places.length || isInHands(target)) return;
  framed = key;
  framePlaces(target, panel, places);
}
