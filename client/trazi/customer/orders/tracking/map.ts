import type { LatLngTuple, Layer, Map as LeafletMap, Marker, Polyline } from 'leaflet';
import type { Point } from '../../../../../common/geo';
import { must } from '../../../../shell/dom/query';
import { garantirBibliotecaMapa, traziAtribuicaoMapa, traziTilesUrl } from '../../../../shell/map';
import type { TraziOrder } from '../../../records';
import { traziMapaAcompanhar, traziTrackPino, traziTrackVeiculo } from '../../map';
import { traziRotaRuas } from '../../route';
import { isPlace } from '../../text';
import { view } from './view';

const STORE_COLOUR = '#14b8a6';
const CUSTOMER_COLOUR = '#ef4444';
const MAX_ZOOM = 19;
const MAX_FRAME_ZOOM = 15;
const SINGLE_POINT_ZOOM = 14;
const MARGIN_PX = 36;
/** What the panel and the controls cover of the map, on a phone below and on a wide screen at its side. */
const COVERED = { phone: { left: 0, top: 20, bottom: 28 }, wide: { left: 384, top: 0, bottom: 0 } };

/** The screen's map, made once. */
let map: LeafletMap | undefined;
/** The store, the customer and the way between them, and what they were drawn from. */
let ends: Layer[] = [];
let drawnEnds = '';
let courier: Marker | undefined;
let drawnCourier = '';
let framed = '';

async function traziPedidoMapaEl() {
  if (!(await garantirBibliotecaMapa()) || !window.L || map) return map;
  const box = must('#order-map-interactive', view);
  map = window.L.map(box, { zoomControl: false });
  window.L.control.zoom({ position: 'bottomright' }).addTo(map);
  window.L.tileLayer(traziTilesUrl(), { maxZoom: MAX_ZOOM, attribution: traziAtribuicaoMapa() }).addTo(map);
  traziMapaAcompanhar(map, box);
  return map;
}

/** Draws where the order comes from, where it goes and who has it. Without the map's library there is nothing to draw on. */
export async function traziPedidoDesenhar(order: TraziOrder) {
  const target = await traziPedidoMapaEl().catch(() => undefined);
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
      window.L?.marker(place, { icon: traziTrackPino(colour), alt: hint })
        .bindTooltip(hint)
        .addTo(target) as Marker,
    );
  pin(pontoLoja, STORE_COLOUR, store || 'Comércio');
  pin(pontoCliente, CUSTOMER_COLOUR, 'Seu endereço');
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
  courier ??= window.L?.marker(position, { icon: traziTrackVeiculo(vehicle), alt: name, zIndexOffset: 1000 })
    .bindTooltip(name)
    .addTo(target);
  courier?.setLatLng(position);
}

/** Brings the places into view, but leaves the map where somebody has moved it until one of them changes. */
function frame(target: LeafletMap, places: Point[]) {
  const key = JSON.stringify(places);
  if (key === framed || !places[0]) return;
  framed = key;
  if (places.length === 1) target.setView(places[0], SINGLE_POINT_ZOOM);
  else {
    const { left, top, bottom } = COVERED[matchMedia('(width >= 48rem)').matches ? 'wide' : 'phone'];
    target.fitBounds(
      places.map(({ lat, lng }): LatLngTuple => [lat, lng]),
      { paddingTopLeft: [MARGIN_PX + left, MARGIN_PX + top], paddingBottomRight: [MARGIN_PX, MARGIN_PX + bottom], maxZoom: MAX_FRAME_ZOOM },
    );
  }
}
