import { TOURS } from '../../client/shell/tour/tours';

/** What a browser remembers of somebody who has seen the tour of each app. */
const SEEN_TOURS = Object.keys(TOURS).map((app) => `vorale.tour.v1.${app}`);

/** Runs in every page of such a browser before its own scripts: stored state would cost each browser a page of its own. */
export const returnVisitor = `if (location.protocol === 'http:') for (const name of ${JSON.stringify(SEEN_TOURS)}) localStorage.setItem(name, '1');`;
