import type { Feature } from '../core/feature';
import { directoryRoutes } from './directory';
import { favoriteRoutes } from './favorites';
import { announceLists, dropAbsentListeners, settleFloors } from './on-air';
import { roomRoutes } from './rooms';
import { signalRoutes } from './signals';

export const radioFeature: Feature = {
  routes: [signalRoutes, directoryRoutes, favoriteRoutes, roomRoutes],
  jobs: [
    { everyMs: 500, run: settleFloors },
    { everyMs: 500, run: announceLists },
    { everyMs: 1000, run: dropAbsentListeners },
  ],
  demo: () => import('./demo'),
};
