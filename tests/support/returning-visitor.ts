import { TOURS } from '../../client/shell/tour/tours';

/** What a browser remembers of somebody who has seen the tour of each app. */
export function returningVisitorState(origin: string) {
  const tours = Object.keys(TOURS).map((app) => `vorale.tour.v1.${app}`);
  return { cookies: [], origins: [{ origin, localStorage: tours.map((name) => ({ name, value: '1' })) }] };
}
