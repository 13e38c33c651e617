import type { Feature } from '../core/feature';
import { noticeChoiceRoutes } from './choices';
import { noticeRoutes } from './notices';
import { pushRoutes } from './push';
import { storePushCounts } from './push-counts';

export const noticesFeature: Feature = {
  routes: [noticeRoutes, noticeChoiceRoutes, pushRoutes],
  jobs: [{ everyMs: 2000, run: storePushCounts }],
};
