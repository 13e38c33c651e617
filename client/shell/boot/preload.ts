import { initialCity } from './initial-city';

/** What the first screen of an address needs of the server, the most urgent first: the page asks before any script has arrived. */
export const preloadPaths = (path: string) => [
  ...(path === '/' ? [`/api/feed?city=${initialCity()}&limit=20`] : []),
  '/api/session',
  '/api/cities',
];
