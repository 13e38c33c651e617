import { MINUTE_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { boostRoutes, endBoosts } from './boosts';
import { creatorsRoutes } from './creators';
import { browseRoutes } from './listings/browse';
import { expireListings } from './listings/on-air';
import { orderRoutes } from './seller/orders';
import { productRoutes } from './seller/products';
import { storeRoutes } from './seller/store';

export const marketFeature: Feature = {
  routes: [boostRoutes, browseRoutes, orderRoutes, storeRoutes, productRoutes, ...creatorsRoutes],
  jobs: [
    { everyMs: MINUTE_MS, run: expireListings },
    { everyMs: MINUTE_MS, run: endBoosts },
  ],
  demo: () => import('./demo'),
};
