import { HOUR_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { audienceRoutes, deleteOldVisits } from './audience';
import { authRoutes } from './auth';
import { cityRoutes } from './cities';
import { passwordResetRoutes } from './password-reset';
import { peopleRoutes } from './people';
import { deleteExpiredDevices } from './sessions';

export const accountsFeature: Feature = {
  routes: [authRoutes, passwordResetRoutes, cityRoutes, audienceRoutes, peopleRoutes],
  jobs: [
    { everyMs: HOUR_MS, run: deleteExpiredDevices },
    { everyMs: HOUR_MS, run: deleteOldVisits },
  ],
  demo: () => import('./demo'),
};
