import type { Point } from '../../../common/geo';

/** Where the device is; null where it refuses, cannot tell or takes longer than `timeout`. Call it at the tap that needs it. */
export function getPosition(options: PositionOptions = {}): Promise<Point | null> {
  return new Promise((resolve) => {
    if (!('geolocation' in navigator)) return resolve(null);
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => resolve({ lat: coords.latitude, lng: coords.longitude }),
      () => resolve(null),
      options,
    );
  });
}

/** The browser's `timeout` starts only once the permission is given, and some people never answer: this ends the wait, not the request. */
export const positionWithin = (request: Promise<Point | null>, waitMs: number) =>
  Promise.race([request, new Promise<null>((resolve) => window.setTimeout(resolve, waitMs, null))]);
