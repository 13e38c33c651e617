import type { DivIcon, Map as LeafletMap } from 'leaflet';
import type { Point } from '../../../common/geo';
import { element, html } from '../../shell/html';
import { isMapReady, traziAtribuicaoMapa, traziTilesUrl } from '../../shell/map';
import { icon } from '../../shell/ui/icon';
import { TRAZI_USER_GPS } from './position';
import { traziId } from './text';
import { TRAZI_TRACK } from './tracking/state';
import './map.css';

/** Where a map begins that knows no better: the middle of Recife. */
export const DEFAULT_CENTRE: Point = { lat: -8.0631, lng: -34.8711 };

/** The map of the ride's screen, made when its library and its element are there. The form and the followed ride share it. */
export function traziTrackMapa(): LeafletMap | null {
  const { L } = window;
  const box = traziId('ride-map-interactive');
  if (TRAZI_TRACK.mapa || !isMapReady || !L || !box) return TRAZI_TRACK.mapa;
  const map = L.map(box, { ...firstView(), zoomControl: false });
  L.control.zoom({ position: 'bottomright' }).addTo(map);
  L.tileLayer(traziTilesUrl(), { maxZoom: 19, attribution: traziAtribuicaoMapa() }).addTo(map);
  keepGestures(box);
  traziMapaAcompanhar(map, box);
  TRAZI_TRACK.mapa = map;
  return map;
}

/**
 * Whoever moves the map does not move the page. Touches go on to the document, where the library listens for them: stopped
 * here, a finger could not pan.
 */
function keepGestures(box: HTMLElement) {
  for (const type of ['wheel', 'gesturestart', 'touchmove']) {
    const keep = (event: Event) => {
      if (event.cancelable) event.preventDefault();
      if (type !== 'touchmove') event.stopPropagation();
    };
    box.addEventListener(type, keep, { passive: false });
  }
}

const observers = new WeakMap<LeafletMap, ResizeObserver>();

/** Fits a map to its element for good, also when that is shown only later. */
export function traziMapaAcompanhar(map: LeafletMap | null, box: HTMLElement | null) {
  if (!map || !box) return;
  observers.get(map)?.disconnect();
  const observer = new ResizeObserver(() => box.isConnected && map.invalidateSize({ animate: false }));
  observer.observe(box);
  observers.set(map, observer);
}

const firstView = () => ({ center: TRAZI_USER_GPS ?? DEFAULT_CENTRE, zoom: TRAZI_USER_GPS ? 16 : 13 });

let isFirstView = false;

/** Shows where the passenger is, until somebody marks a point or a ride is drawn. */
export function traziMapaReserva() {
  const map = traziTrackMapa();
  if (!map || TRAZI_TRACK.estado || isFirstView) return;
  isFirstView = true;
  const { center, zoom } = firstView();
  map.setView(center, zoom, { animate: false });
}

/** The next first view counts again: a ride has been drawn meanwhile. */
export function forgetFirstView() {
  isFirstView = false;
}

const makeIcon = (className: string, size: number, content: HTMLElement | false = false) =>
  // Icons are only made for a map, and there is no map without its library.
  (window.L as NonNullable<typeof window.L>).divIcon({ className, iconSize: [size, size], html: content });

/** A round pin of a colour, with its middle on the place. */
export function traziTrackPino(colour: string): DivIcon {
  const dot = element(html`<span></span>`);
  dot.style.background = colour;
  return makeIcon('ride-pin', 14, dot);
}

/** A motorbike or a car, as the text says. */
export const traziTrackVeiculo = (vehicle: string): DivIcon =>
  makeIcon('ride-vehicle', 38, element(icon(/moto/i.test(vehicle) ? 'motorbike' : 'car')));
