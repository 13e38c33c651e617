import { HOUR_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { noticeChoiceRoutes } from './choices';
import { noticeRoutes, oldNotices } from './notices';
import { pushRoutes } from './push';
import { storePushCounts } from './push-counts';

export const noticesFeature: Feature = {
  routes: [noticeRoutes, noticeChoiceRoutes, pushRoutes],
  jobs: [
    { everyMs: 2000, run: storePushCounts },
    { everyMs: HOUR_MS, expired: oldNotices },
  ],
};
