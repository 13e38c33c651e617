import type { LayerGroup, Map as LeafletMap, Marker } from 'leaflet';
import { isPlace, type Point } from '../../../../common/geo';
import { MINUTE_MS } from '../../../../common/time';
import { serverNow } from '../../../shell/net/clock';
import type { TraziRide } from '../../records';
import {
  DEFAULT_CENTRE,
  forgetFirstView,
  framePlaces,
  glideTo,
  isInHands,
  releaseHands,
  traziTrackMapa,
  traziTrackPino,
  traziTrackVeiculo,
} from '../map';
import { traziRotaRuas } from '../route';
import { TRAZI_TRACK } from './state';
import { isUnderWay } from './status';
import { panel } from './view';

const SEARCH_RADIUS_M = 900;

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
  if (isNew || !isInHands(map)) framePlaces(map, panel, driver ? [origin, destination, driver] : [origin, destination]);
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
    if (driverMarker) glideTo(driverMarker, currentLocation);
    else
      driverMarker = window.L?.marker(currentLocation, { icon: traziTrackVeiculo(vehicle), alt: name, keyboard: false, zIndexOffset: 1000 })
        .bindTooltip(name)
        .addTo(map);
    driverMarker?.setOpacity(currentLocationAt && serverNow() - currentLocationAt > MINUTE_MS ? 0.55 : 1);
    return currentLocation;
  }
  return driverMarker?.getLatLng();
}

/** Takes the ride off the map, which belongs to the form again. */
export function clearDrawing() {
  sketch?.layers.remove();
  driverMarker?.remove();
  sketch = driverMarker = undefined;
  releaseHands(TRAZI_TRACK.mapa);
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
