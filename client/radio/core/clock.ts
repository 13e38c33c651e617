/** How far the server's clock is ahead of the device's. A phone's clock can be wrong by minutes. */
let aheadMs = 0;

export function syncClock(serverTime: number) {
  aheadMs = serverTime - Date.now();
}

/** The time by which the server says when a turn began. */
export const serverNow = () => Date.now() + aheadMs;
