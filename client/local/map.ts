import type { LayerGroup, Map as LeafletMap } from 'leaflet';
import type { Point } from '../../common/geo';
import { element, html } from '../shell/html';
import { addTiles, garantirBibliotecaMapa } from '../shell/map';
import { retryBlock } from '../shell/ui/retry';
import './map.css';

interface Place extends Point {
  title: string;
  /** The line below. */
  detail: string;
  href: string;
}

/** All of Brazil, for when there is nothing to show. */
const CENTRE: Point = { lat: -14.2, lng: -51.9 };
const COUNTRY_ZOOM = 3;
/** One place alone is shown with the streets around it. */
const MAX_ZOOM = 15;
const EDGE_PX = 20;
/** Nearer to each other than this, places share a pin: nobody could reach the one below. */
const PIN_PX = 40;

const maps = new WeakMap<HTMLElement, LeafletMap>();
const newest = new WeakMap<HTMLElement, unknown>();

/** Shows things on the map in `box`: those that say where they are. The last call counts. */
export async function drawPlaces(
  box: HTMLElement,
  things: (Omit<Place, keyof Point> & { lat: number | null; lng: number | null })[],
): Promise<void> {
  newest.set(box, things);
  const ready = await garantirBibliotecaMapa();
  if (newest.get(box) !== things || !box.checkVisibility()) return;
  maps.get(box)?.remove();
  maps.delete(box);
  const { L } = window;
  if (!ready || !L) return box.replaceChildren(retryBlock('O mapa não carregou.', () => drawPlaces(box, things)));
  box.replaceChildren();
  const map = L.map(box).setView(CENTRE, COUNTRY_ZOOM);
  maps.set(box, map);
  addTiles(map);
  const places = things.filter((thing): thing is Place => Number.isFinite(thing.lat) && Number.isFinite(thing.lng));
  if (!places.length) return;
  const bounds = L.latLngBounds(places.map(({ lat, lng }) => [lat, lng]));
  map.fitBounds(bounds, { padding: [EDGE_PX, EDGE_PX], maxZoom: MAX_ZOOM, animate: false });
  const pins = L.layerGroup().addTo(map);
  const draw = () => drawPins(map, pins, places);
  map.on('zoomend', draw);
  draw();
}

function drawPins(map: LeafletMap, pins: LayerGroup, places: Place[]) {
  const { L } = window;
  if (!L) return;
  const groups: [Place, ...Place[]][] = [];
  for (const place of places) {
    const at = map.latLngToLayerPoint(place);
    const near = groups.find(([first]) => map.latLngToLayerPoint(first).distanceTo(at) < PIN_PX);
    if (near) near.push(place);
    else groups.push([place]);
  }
  pins.clearLayers();
  for (const group of groups) {
    const [first, ...others] = group;
    const name = others.length ? `${group.length} neste lugar` : first.title;
    const icon = L.divIcon({
      className: 'map-pin several',
      html: element(html`<b>${group.length}</b>`),
      iconSize: [34, 34],
      popupAnchor: [0, -12],
    });
    L.marker(first, { title: name, alt: name, ...(others.length && { icon }) })
      .bindPopup(element(html`<ul class="pinned">${group.map(pinned)}</ul>`), { maxHeight: 180 })
      .addTo(pins);
  }
}

const pinned = ({ title, detail, href }: Place) => html`<li><a href="${href}"><b><bdi>${title}</bdi></b></a><br>${detail}</li>`;
