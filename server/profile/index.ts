import { MINUTE_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { badgeRoutes, endBadges } from './badge';
import { profileRoutes } from './profile';

export const profileFeature: Feature = {
  routes: [profileRoutes, badgeRoutes],
  jobs: [{ everyMs: MINUTE_MS, run: endBadges }],
  demo: () => import('./demo'),
};
