import type { Map as LeafletMap } from 'leaflet';
import { ridePath as pathOfRide } from '../../paths';
import type { StatusCorrida, TraziRide } from '../../records';

/** The ride that is followed, one for the page. */
export const TRAZI_TRACK = {
  code: null as string | null,
  /** As it was last drawn; null while the screen belongs to the form. */
  estado: null as StatusCorrida | null,
  ride: null as TraziRide | null,
  /** The map that the form and the followed ride share. */
  mapa: null as LeafletMap | null,
};

export const ridePath = (action: string) => pathOfRide(TRAZI_TRACK.code ?? '', action);
