import type { Feature } from '../core/feature';
import { signalRoutes } from './events';
import { presenceRoutes } from './presence';

export const realtimeFeature: Feature = { routes: [presenceRoutes, signalRoutes] };
