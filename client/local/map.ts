import type { Map as LeafletMap } from 'leaflet';
import type { Point } from '../../common/geo';
import { element, html } from '../shell/html';
import { garantirBibliotecaMapa, traziAtribuicaoMapa, traziTilesUrl } from '../shell/map';
import { retryBlock } from '../shell/ui/retry';

interface Place {
  lat: number | null;
  lng: number | null;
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

const maps = new WeakMap<HTMLElement, LeafletMap>();
const newest = new WeakMap<HTMLElement, Place[]>();

/** Shows places on the map in `box`, with their names in popups. The last call counts. */
export async function drawPlaces(box: HTMLElement, places: Place[]): Promise<void> {
  newest.set(box, places);
  const ready = await garantirBibliotecaMapa();
  if (newest.get(box) !== places || !box.checkVisibility()) return;
  maps.get(box)?.remove();
  maps.delete(box);
  const L = window.L;
  if (!ready || !L) return box.replaceChildren(retryBlock('O mapa não carregou.', () => drawPlaces(box, places)));
  box.replaceChildren();
  const map = L.map(box).setView(CENTRE, COUNTRY_ZOOM);
  maps.set(box, map);
  L.tileLayer(traziTilesUrl(), { maxZoom: 19, attribution: traziAtribuicaoMapa() }).addTo(map);
  const markers = places.flatMap(({ lat, lng, ...place }) =>
    lat !== null && lng !== null ? L.marker([lat, lng], { title: place.title, alt: place.title }).addTo(map).bindPopup(popup(place)) : [],
  );
  if (markers.length)
    map.fitBounds(L.featureGroup(markers).getBounds(), { padding: [EDGE_PX, EDGE_PX], maxZoom: MAX_ZOOM, animate: false });
}

const popup = ({ title, detail, href }: Omit<Place, keyof Point>) =>
  element(html`<div><b><bdi>${title}</bdi></b><br>${detail}<br><a class="link" href="${href}">Ver</a></div>`);
