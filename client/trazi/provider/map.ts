import type { Map as LeafletMap, Marker } from 'leaflet';
import type { Point } from '../../../common/geo';
import { element } from '../../shell/html';
import { addTiles, isMapReady } from '../../shell/map';
import { icon } from '../../shell/ui/icon';

/** Recife: what a map shows before it knows better. */
const CENTRO: Point = { lat: -8.0631, lng: -34.8711 };

/** What each map has been framed for, until somebody moves it. */
const framed = new WeakMap<LeafletMap, Point[]>();

/** Makes a map in an element; null without the map library. It fits itself to the element, also when that is shown later. */
export function mapaEm(id: string): LeafletMap | null {
  const { L } = window;
  const box = document.getElementById(id);
  if (!isMapReady || !L || !box) return null;
  const map = L.map(box, { center: CENTRO, zoom: 14, zoomControl: false });
  L.control.zoom({ position: 'bottomright' }).addTo(map);
  addTiles(map);
  for (const type of ['pointerdown', 'wheel', 'keydown']) box.addEventListener(type, () => framed.delete(map), { passive: true });
  new ResizeObserver(() => fitToBox(map)).observe(box);
  return map;
}

/** Something on a provider's map. Its key says whether it is the same thing as before. */
export interface Mark {
  key: string;
  at: Point;
  look: 'origem' | 'dest' | 'moto' | 'carro';
  /** Plain text: addresses and names come from other people. */
  label: string;
}

const iconePino = (look: string) => window.L?.divIcon({ className: `trazi-pin ${look}`, iconSize: [30, 30] });

const iconeVeiculo = (look: string) =>
  window.L?.divIcon({
    className: 'trazi-vehicle',
    html: element(icon(look === 'moto' ? 'motorbike' : 'car')),
    iconSize: [38, 38],
  });

const drawn = new WeakMap<LeafletMap, Map<string, Marker>>();

/** Shows these marks and no others. A mark that was there only moves, so that its open label stays open. */
export function drawMarks(map: LeafletMap, marks: Mark[]) {
  const before = drawn.get(map) ?? new Map<string, Marker>();
  const now = new Map<string, Marker>();
  for (const { key, at, look, label } of marks) {
    const id = `${look} ${key}`;
    const icon = /moto|carro/.test(look) ? iconeVeiculo(look) : iconePino(look);
    const marker = before.get(id) ?? window.L?.marker(at, { icon, keyboard: false }).bindTooltip('').addTo(map);
    if (!marker) continue;
    marker.setLatLng(at);
    marker.setTooltipContent(label); // the map library takes it as text
    Object.assign(marker.getElement() ?? {}, { role: 'img', ariaLabel: label });
    now.set(id, marker);
  }
  for (const [id, marker] of before) if (!now.has(id)) marker.remove();
  drawn.set(map, now);
}

/** Moves the map so that all of these points are on it. Without any it stays. */
export function framePoints(map: LeafletMap, points: Point[]) {
  framed.set(map, points);
  fitToBox(map);
}

/** The card of a new offer takes its height from the map, and the map may be behind another tab when it comes. */
function fitToBox(map: LeafletMap) {
  if (!map.getContainer().clientWidth) return; // while it is hidden it keeps its size, or it would come back elsewhere
  map.invalidateSize({ animate: false });
  const points = framed.get(map) ?? [];
  const [only] = points;
  if (points.length > 1)
    map.fitBounds(
      points.map(({ lat, lng }) => [lat, lng]),
      { padding: [40, 40], maxZoom: 15, animate: false }, // the map drops a move that comes during an animated one
    );
  else if (only) map.setView(only, 16, { animate: false });
}
