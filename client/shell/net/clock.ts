import { deviceStorage } from '../device/storage';

const KEY = 'vorale-relogio';

/** How far the server's clock is ahead of the device's. A phone's can be wrong by hours. Stored for a door that opens without a connection. */
let aheadMs = Number(deviceStorage.get(KEY)) || 0;

/** Takes in what a reply says of the difference: between which two values it lies. */
export function syncClock([least, most]: readonly [number, number]) {
  const synced = Math.min(Math.max(aheadMs, least), most);
  if (synced === aheadMs) return;
  aheadMs = synced;
  deviceStorage.set(KEY, String(aheadMs));
}

/** The present time, for whatever is compared with a time that the server has given or will check. */
export const serverNow = () => Date.now() + aheadMs;
