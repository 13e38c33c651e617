import { MINUTE_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { dropExpiredEvents } from './events';
import { presenceRoutes } from './presence';

export const realtimeFeature: Feature = { routes: [presenceRoutes], jobs: [{ everyMs: MINUTE_MS / 2, run: dropExpiredEvents }] };
