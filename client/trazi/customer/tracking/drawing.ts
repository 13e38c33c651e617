import type { LayerGroup, Map as LeafletMap, Marker } from 'leaflet';
import type { Point } from '../../../../common/geo';
import { MINUTE_MS } from '../../../../common/time';
import type { TraziRide } from '../../records';
import { DEFAULT_CENTRE, forgetFirstView, traziTrackMapa, traziTrackPino, traziTrackVeiculo } from '../map';
import { traziRotaRuas } from '../route';
import { isPlace } from '../text';
import { TRAZI_TRACK } from './state';
import { isUnderWay } from './status';
import { panel } from './view';

const GLIDE_MS = 800;
const SEARCH_RADIUS_M = 900;
/** Whoever looks around on the map is left in peace for this long. */
const LOOK_AROUND_MS = 6000;

/** What lies on the map of the ride, apart from whoever moves. */
let sketch: { key: string; layers: LayerGroup } | undefined;
let driverMarker: Marker | undefined;
let voceMarker: Marker | undefined;

const pinAt = (place: Point, colour: string, label: string) =>
  window.L?.marker(place, { icon: traziTrackPino(colour), alt: label, keyboard: false }).bindTooltip(label) as Marker;

/** Draws the followed ride on the map. */
export function traziTrackDesenhar(ride: TraziRide) {
  const map = traziTrackMapa();
  if (!map) return;
  forgetFirstView();
  watchHands(map);
  const { origin, destination, to, statusInterno } = ride;
  const key = JSON.stringify([origin, destination, to, statusInterno === 'procurando']);
  const isNew = key !== sketch?.key;
  if (isNew) {
    sketch?.layers.remove();
    sketch = { key, layers: sketchRide(map, ride) };
  }
  if (!isPlace(origin) || !isPlace(destination)) {
    if (isNew) map.setView(DEFAULT_CENTRE, 12);
    return;
  }
  const driver = drawDriver(map, ride);
  if (isNew || Date.now() - touchedAt > LOOK_AROUND_MS) frame(map, driver ? [origin, destination, driver] : [origin, destination]);
}

function sketchRide(map: LeafletMap, { origin, destination, to, statusInterno }: TraziRide) {
  const L = window.L as NonNullable<typeof window.L>;
  const layers = L.layerGroup().addTo(map);
  if (!isPlace(origin) || !isPlace(destination)) {
    return layers.addLayer(pinAt(DEFAULT_CENTRE, 'var(--ink-soft)', 'Esta corrida não tem os pinos confirmados'));
  }
  if (statusInterno === 'procurando') {
    layers.addLayer(L.circle(origin, { radius: SEARCH_RADIUS_M, weight: 1, opacity: 0.6, fillOpacity: 0.08, interactive: false }));
  }
  const line = L.polyline([origin, destination], { weight: 4, opacity: 0.9, dashArray: '8 10', interactive: false });
  layers.addLayer(line).addLayer(pinAt(origin, 'var(--ride-start)', 'Embarque'));
  layers.addLayer(pinAt(destination, 'var(--ride-end)', to || 'Destino'));
  void traziRotaRuas(origin, destination).then((route) => {
    if (!route || !map.hasLayer(line)) return; // something newer has been drawn
    line.setLatLngs(route.pontos);
    if (!route.estimada) line.setStyle({ weight: 5, dashArray: '' });
  });
  return layers;
}

/** Shows where the driver is, and gives the place. */
function drawDriver(map: LeafletMap, { statusInterno, driver, vehicle, currentLocation, currentLocationAt = 0 }: TraziRide) {
  if (!driver || !isUnderWay(statusInterno)) {
    driverMarker?.remove();
    driverMarker = undefined;
    return;
  }
  if (isPlace(currentLocation)) {
    const name = driver.name || 'Motorista';
    if (driverMarker) glide(driverMarker, currentLocation);
    else
      driverMarker = window.L?.marker(currentLocation, { icon: traziTrackVeiculo(vehicle), alt: name, keyboard: false, zIndexOffset: 1000 })
        .bindTooltip(name)
        .addTo(map);
    driverMarker?.setOpacity(currentLocationAt && Date.now() - currentLocationAt > MINUTE_MS ? 0.55 : 1);
    return currentLocation;
  }
  return driverMarker?.getLatLng();
}

let glideCount = 0;

/** Moves the marker evenly to where the driver is now, from wherever it stands. */
function glide(marker: Marker, { lat, lng }: Point) {
  const from = marker.getLatLng();
  if (Math.abs(from.lat - lat) < 1e-6 && Math.abs(from.lng - lng) < 1e-6) return;
  const turn = ++glideCount;
  // Frames rest in a hidden tab.
  if (document.hidden) return marker.setLatLng([lat, lng]);
  const start = performance.now();
  const step = (now: number) => {
    if (turn !== glideCount || marker !== driverMarker) return;
    const part = Math.min(1, Math.max(0, (now - start) / GLIDE_MS));
    marker.setLatLng([from.lat + (lat - from.lat) * part, from.lng + (lng - from.lng) * part]);
    if (part < 1) requestAnimationFrame(step);
  };
  requestAnimationFrame(step);
}

const EDGE_PX = 36;

/** Shows all of these places in the part of the map that the panel leaves free. */
function frame(map: LeafletMap, places: Point[]) {
  const [box, cover] = [map.getContainer(), panel].map((element) => element.getBoundingClientRect()) as [DOMRect, DOMRect];
  if (!box.width || !box.height) return; // the screen has been left
  const isBeside = cover.top < box.top + box.height / 3;
  map.fitBounds(
    places.map(({ lat, lng }) => [lat, lng]),
    {
      maxZoom: 15,
      paddingTopLeft: [EDGE_PX + (isBeside ? Math.max(0, cover.right - box.left) : 0), EDGE_PX * 1.5],
      paddingBottomRight: [EDGE_PX, EDGE_PX + (isBeside ? 0 : Math.max(0, box.bottom - cover.top))],
    },
  );
}

let touchedAt = 0;
const watched = new WeakSet<LeafletMap>();

function watchHands(map: LeafletMap) {
  if (watched.has(map)) return;
  watched.add(map);
  const touch = () => (touchedAt = Date.now());
  for (const type of ['pointerdown', 'pointerup', 'wheel', 'keydown']) map.getContainer().addEventListener(type, touch, { passive: true });
  map.on('drag', touch);
}

/** Takes the ride off the map, which belongs to the form again. */
export function clearDrawing() {
  sketch?.layers.remove();
  driverMarker?.remove();
  sketch = driverMarker = undefined;
  touchedAt = 0;
}

let isWatching = false;
let watchId: number | undefined;

/** Shows where the passenger is while a driver comes or drives them: drawn, and neither stored nor sent. */
export async function traziTrackLocIniciar() {
  if (isWatching || !('geolocation' in navigator)) return;
  isWatching = true;
  // Nobody is asked for it out of the blue.
  const permission = await navigator.permissions?.query({ name: 'geolocation' }).catch(() => null);
  if (!isWatching || watchId !== undefined || permission?.state !== 'granted') return;
  watchId = navigator.geolocation.watchPosition(
    ({ coords: { latitude, longitude } }) => {
      const map = TRAZI_TRACK.mapa;
      if (map) voceMarker ??= pinAt({ lat: latitude, lng: longitude }, 'var(--ride-you)', 'Você').addTo(map);
      voceMarker?.setLatLng([latitude, longitude]);
    },
    () => {}, // the ride goes on without it
    { enableHighAccuracy: true, maximumAge: 5000, timeout: 15_000 },
  );
}

export function traziTrackLocParar() {
  isWatching = false;
  if (watchId !== undefined) navigator.geolocation.clearWatch(watchId);
  voceMarker?.remove();
  watchId = voceMarker = undefined;
}
