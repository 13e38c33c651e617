import { MINUTE_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { boostRoutes, endBoosts } from './boosts';
import { creatorsRoutes } from './creators';
import { browseRoutes } from './listings/browse';
import { listingRoutes } from './listings/listing';
import { expireListings } from './listings/on-air';
import { publishRoutes } from './listings/publish';
import { storefrontRoutes } from './listings/storefront';
import { orderRoutes } from './seller/orders';
import { productRoutes } from './seller/products';
import { storeRoutes } from './seller/store';

export const marketFeature: Feature = {
  routes: [
    boostRoutes,
    browseRoutes,
    listingRoutes,
    publishRoutes,
    storefrontRoutes,
    orderRoutes,
    storeRoutes,
    productRoutes,
    ...creatorsRoutes,
  ],
  jobs: [
    { everyMs: MINUTE_MS, run: expireListings },
    { everyMs: MINUTE_MS, run: endBoosts },
  ],
  demo: () => import('./demo'),
};
