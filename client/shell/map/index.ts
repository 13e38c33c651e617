import type { Map as LeafletMap, TileLayer } from 'leaflet';
import { version } from 'leaflet/package.json';
import { esc } from '../../../common/escape';
import { loadScript } from '../boot/load';
import type { GeoConfig } from '../records';
import { get } from '../request';
import '../styles/map.css';

const TRAZI_GEO: { config?: GeoConfig; pedido?: Promise<GeoConfig> } = {};

/** Asks once for each page, when its first map is wanted. Without an answer the maps draw public tiles. */
export function traziGeoConfig(): Promise<GeoConfig> {
  TRAZI_GEO.pedido ??= get<GeoConfig>('/api/trazi/geo/config')
    .catch(() => null)
    .then((config: GeoConfig | null) => {
      TRAZI_GEO.config = config?.ok ? config : {};
      return TRAZI_GEO.config;
    });
  return TRAZI_GEO.pedido;
}

/** The address template of the tiles of every map. */
export function traziTilesUrl() {
  const { tiles, mapbox } = TRAZI_GEO.config ?? {};
  if (tiles?.urlTemplate) return tiles.urlTemplate;
  if (!mapbox?.publicToken) return 'https://{s}.tile.openstreetmap.org/{z}/{x}/{y}.png';
  const token = encodeURIComponent(mapbox.publicToken);
  return `https://api.mapbox.com/styles/v1/mapbox/${mapbox.style || 'streets-v12'}/tiles/256/{z}/{x}/{y}@2x?access_token=${token}`;
}

/** Whose tiles they are. Every map says so: their licence asks for it. */
export function traziAtribuicaoMapa() {
  const { tiles, mapbox } = TRAZI_GEO.config ?? {};
  if (tiles?.urlTemplate) return tiles.attribution || '© OpenStreetMap';
  return mapbox?.publicToken ? '© Mapbox © OpenStreetMap' : '© OpenStreetMap';
}

/** Draws the ground of a map. */
export const addTiles = (map: LeafletMap) =>
  window.L?.tileLayer(traziTilesUrl(), { maxZoom: 19, attribution: traziAtribuicaoMapa() }).addTo(map);

let library: Promise<boolean> | undefined;

/** Whether maps can be drawn now. `L` alone is there a moment earlier, and knows neither our tiles nor our language. */
export let isMapReady = false;

/** Resolves when maps can be drawn: `L` is there, and it is known which tiles they draw. A failed load is tried again the next time. */
export function garantirBibliotecaMapa(): Promise<boolean> {
  allowLibraryMarkup();
  library ??= Promise.all([loadStyles(), loadScript(`/vendor/leaflet/leaflet.js?v=${version}`), traziGeoConfig()]).then(([styled, ran]) => {
    isMapReady = styled && ran && !!window.L;
    if (isMapReady && window.L) configureLibrary(window.L);
    else library = undefined;
    return isMapReady;
  });
  return library;
}

function loadStyles(): Promise<boolean> {
  if (document.querySelector('link[data-map]')) return Promise.resolve(true);
  const styles = document.createElement('link');
  styles.rel = 'stylesheet';
  styles.href = `/vendor/leaflet/leaflet.css?v=${version}`;
  styles.dataset.map = '';
  document.head.append(styles);
  return new Promise((resolve) => {
    styles.onload = () => resolve(true);
    styles.onerror = () => {
      styles.remove();
      resolve(false);
    };
  });
}

/** All the markup that the library makes by itself. */
const LIBRARY_MARKUP = ['<svg/>', ...['+', '&#x2212;', '&#215;'].map((sign) => `<span aria-hidden="true">${sign}</span>`)];

/**
 * The library writes markup as strings, which the page forbids. It may write its own; any other string becomes text.
 * Popups, tooltips and icons with markup are given an element, made with `html`.
 */
function allowLibraryMarkup() {
  const types = window.trustedTypes;
  if (!types?.defaultPolicy) types?.createPolicy('default', { createHTML: (text) => (LIBRARY_MARKUP.includes(text) ? text : esc(text)) });
}

/** Makes the library speak Portuguese, look like the app and follow its theme. */
function configureLibrary(L: NonNullable<typeof window.L>) {
  L.Control.Zoom.mergeOptions({ zoomInTitle: 'Aproximar', zoomOutTitle: 'Afastar' });
  L.Control.Attribution.mergeOptions({ prefix: false });
  L.Marker.mergeOptions({ icon: L.divIcon({ className: 'map-pin', iconSize: [34, 34], popupAnchor: [0, -12] }) });
  L.Tooltip.mergeOptions({ opacity: 1 });
  L.Path.mergeOptions({ color: 'var(--map-route)' });
  L.Map.addInitHook(function (this: LeafletMap) {
    this.on('popupopen', ({ popup }) => popup.getElement()?.querySelector('[role=button]')?.setAttribute('aria-label', 'Fechar'));
  });

  L.TileLayer.mergeOptions({ theme: () => document.documentElement.dataset.theme });
  L.TileLayer.addInitHook(function (this: TileLayer) {
    const themes = new MutationObserver(() => this.redraw());
    this.on('add', () => themes.observe(document.documentElement, { attributeFilter: ['data-theme'] }));
    this.on('remove', () => themes.disconnect());
  });

  // Browsers without that policy would take a string for markup.
  const { setContent } = L.Popup.prototype;
  L.DivOverlay.include({
    setContent(content: unknown) {
      return setContent.call(this, (typeof content === 'string' ? document.createTextNode(content) : content) as HTMLElement);
    },
  });
}
