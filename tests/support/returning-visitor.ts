import { TOURS } from '../../client/shell/tour/tours';

/** What a browser remembers of somebody who has seen what greets newcomers: the sponsor of the day, and the tour of each app. */
export function returningVisitorState(origin: string) {
  const sponsor = `vorale.entrada:3:${new Date().toISOString().slice(0, 10)}`;
  const tours = Object.keys(TOURS).map((app) => `vorale.tour.v1.${app}`);
  return { cookies: [], origins: [{ origin, localStorage: [sponsor, ...tours].map((name) => ({ name, value: '1' })) }] };
}
