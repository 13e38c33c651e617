import type { Feature } from '../core/feature';
import { flashRoutes } from './clips';

export const flashFeature: Feature = { routes: [flashRoutes], demo: () => import('./demo') };
