import type { Feature } from '../core/feature';
import { flashRoutes } from './clips';
import { publishClipRoutes } from './publish';

export const flashFeature: Feature = { routes: [flashRoutes, publishClipRoutes], demo: () => import('./demo') };
