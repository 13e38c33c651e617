import { firstCity } from './first-city';

/** What the first screen of an address needs of the server, the most urgent first: the page asks before any script has arrived. */
export const firstAsked = (path: string) => [
  ...(path === '/' ? [`/api/feed?city=${firstCity()}&limit=20`] : []),
  '/api/session',
  '/api/cities',
];
