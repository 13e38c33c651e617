import { MINUTE_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { flashRoutes } from './clips';
import { debateRoutes } from './debates/debates';
import { forgetAbsent } from './debates/presence';
import { debateSignalRoutes } from './debates/signals';
import { publishClipRoutes } from './publish';

export const flashFeature: Feature = {
  routes: [flashRoutes, publishClipRoutes, debateRoutes, debateSignalRoutes],
  jobs: [{ everyMs: MINUTE_MS, run: forgetAbsent }],
  demo: () => import('./demo'),
};
