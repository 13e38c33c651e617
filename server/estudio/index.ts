import type { Feature } from '../core/feature';
import { settleRooms } from './rooms';
import { studioRoutes } from './routes';

export const estudioFeature: Feature = { routes: [studioRoutes], jobs: [{ everyMs: 2000, run: settleRooms }] };
