import type { Feature } from '../core/feature';
import { boostRoutes } from './boosts';
import { marketRoutes } from './listings';

export const marketFeature: Feature = { routes: [boostRoutes, marketRoutes], demo: () => import('./demo') };
