import type { Feature } from '../core/feature';
import { boostRoutes } from './boosts';
import { marketRoutes } from './listings';
import { orderRoutes } from './seller/orders';

export const marketFeature: Feature = { routes: [boostRoutes, marketRoutes, orderRoutes], demo: () => import('./demo') };
