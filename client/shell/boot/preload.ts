import { ASK_SERVER, PRELOAD_HEADER } from '../net/reply';
import { initialCity } from './initial-city';

/** What the first screen of an address needs from the server, the most urgent first. The page's head requests it. */
export const preloadPaths = (path: string) => [
  ...(path === '/' ? [`/api/feed?city=${initialCity()}&limit=20`] : []),
  '/api/session',
  '/api/cities',
];

export const fetchPreload = (path: string) => fetch(path, { cache: ASK_SERVER, headers: { [PRELOAD_HEADER]: '1' } });
