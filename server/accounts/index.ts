import { HOUR_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { forgetOldDevices } from './accounts';
import { audienceRoutes, forgetOldVisits } from './audience';
import { authRoutes } from './auth';
import { cityRoutes } from './cities';
import { peopleRoutes } from './people';

export const accountsFeature: Feature = {
  routes: [authRoutes, cityRoutes, audienceRoutes, peopleRoutes],
  jobs: [
    { everyMs: HOUR_MS, run: forgetOldDevices },
    { everyMs: HOUR_MS, run: forgetOldVisits },
  ],
};
