import type { LatLngExpression, Map as LeafletMap, Marker, Polyline } from 'leaflet';
import { isPlace, type Point } from '../../../common/geo';
import { must } from '../../shell/dom/query';
import { element, html } from '../../shell/html';
import { addTiles, garantirBibliotecaMapa } from '../../shell/map';
import { traziRotaRuas } from '../customer/route';
import type { CorridaCompartilhada } from '../records';

type Pin = 'partida' | 'destino' | 'motorista';

const PINS: Record<Pin, { label: string; sign?: string; size: number }> = {
  partida: { label: 'Partida', size: 20 },
  destino: { label: 'Destino', size: 20 },
  motorista: { label: 'Motorista', sign: '🚘', size: 34 },
};

let map: LeafletMap | undefined;
let markers: Partial<Record<Pin, Marker>> = {};
let line: Polyline | undefined;
let phase = '';
let isOver = false;

/** Draws the ride's ends, the driver, and the way that is being driven. Nothing is made twice: what moves is moved. */
export async function desenhar({ status, origin, destination, currentLocation }: CorridaCompartilhada) {
  const places = [origin, destination, currentLocation].filter(isPlace);
  if (!places.length || !(await garantirBibliotecaMapa()) || isOver) return;
  map ??= iniciarMapa(places);
  const current = status === 'em_viagem' ? 'viagem' : 'embarque';
  if (current !== phase) clear();
  phase = current;
  place('partida', origin);
  place('destino', destination);
  place('motorista', currentLocation);
  const end = phase === 'viagem' ? destination : origin;
  const start = isPlace(currentLocation) ? currentLocation : phase === 'embarque' && origin;
  if (isPlace(end) && start) await desenharTrecho(start, end);
}

function iniciarMapa(places: Point[]): LeafletMap {
  const L = window.L as NonNullable<typeof window.L>;
  const made = L.map(must('#mapa'), { zoomControl: false });
  made.fitBounds(L.latLngBounds(places).pad(0.25), { maxZoom: 16, animate: false });
  L.control.zoom({ position: 'bottomright' }).addTo(made);
  addTiles(made);
  return made;
}

function place(pin: Pin, at: Point | undefined) {
  const { L } = window;
  if (!L || !map || !isPlace(at)) return;
  const { label, sign, size } = PINS[pin];
  const icon = () =>
    L.divIcon({
      className: `pin ${pin}`,
      iconSize: [size, size],
      html: element(html`<span role="img" aria-label="${label}">${sign}</span>`),
    });
  markers[pin] ??= L.marker(at, { icon: icon(), keyboard: false, zIndexOffset: sign ? 1000 : 0 })
    .bindTooltip(label)
    .addTo(map);
  markers[pin].setLatLng(at);
}

/** The former way stays until the new one is known; before the first there is a straight line. */
async function desenharTrecho(start: Point, end: Point) {
  const asked = phase;
  if (!line) desenharLinha([start, end]);
  const route = await traziRotaRuas(start, end);
  if (route && asked === phase) desenharLinha(route.pontos);
}

function desenharLinha(points: LatLngExpression[]) {
  if (!map || points.length < 2) return;
  line ??= window.L?.polyline([], { weight: 5, dashArray: '10 8', opacity: 0.9 }).addTo(map);
  line?.setLatLngs(points);
}

function clear() {
  for (const marker of Object.values(markers)) marker.remove();
  line?.remove();
  markers = {};
  line = undefined;
}

export function removerMapa() {
  isOver = true;
  phase = '';
  map?.remove();
  map = undefined;
}
