import { MINUTE_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { settings } from '../core/settings';
import { flashRoutes } from './clips';
import { debateRoutes, endAbandonedDebates } from './debates/debates';
import { forgetAbsent } from './debates/presence';
import { debateSignalRoutes } from './debates/signals';
import { publishClipRoutes } from './publish';

export const flashFeature: Feature = {
  routes: [flashRoutes, publishClipRoutes, debateRoutes, debateSignalRoutes],
  jobs: [
    { everyMs: MINUTE_MS, run: forgetAbsent },
    { everyMs: settings.debateIdleMs / 15, run: endAbandonedDebates },
  ],
  demo: () => import('./demo'),
};
