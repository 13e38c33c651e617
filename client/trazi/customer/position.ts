import type { Point } from '../../../common/geo';
import { deviceStorage } from '../../shell/device/storage';

const STORAGE_KEY = 'trazi-loc-coords';

function storedPosition(): Point | null {
  const stored = deviceStorage.getJson<Partial<Point>>(STORAGE_KEY);
  return Number.isFinite(stored?.lat) && Number.isFinite(stored?.lng) ? { lat: Number(stored?.lat), lng: Number(stored?.lng) } : null;
}

/** Where the device was last, also on an earlier visit. */
export let TRAZI_USER_GPS: Point | null = storedPosition();

const LOOKUP_KEY = 'trazi-loc-endereco';

/** Whether the address of where the device is may be looked up unasked. That sends the position, so the first time takes a tap. */
export const mayLookUpAddress = () => deviceStorage.get(LOOKUP_KEY) === '1';

export const allowAddressLookup = (isAllowed: boolean) => deviceStorage.set(LOOKUP_KEY, isAllowed ? '1' : '0');

export function rememberPosition({ lat, lng }: Point) {
  TRAZI_USER_GPS = { lat, lng };
  deviceStorage.setJson(STORAGE_KEY, TRAZI_USER_GPS);
}
