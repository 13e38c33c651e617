import type { Feature } from '../core/feature';
import { addressRoutes } from './addresses';
import { orderRoutes, settleDeadlines } from './orders';
import { centralChatRoutes } from './registrations/central-chat';
import { registrationRoutes } from './registrations/registrations';
import { driverRoutes } from './rides/driver';
import { traziRoutes } from './rides/free-drivers';
import { advanceSearches } from './rides/offers';
import { passengerRoutes } from './rides/passenger';

export const traziFeature: Feature = {
  routes: [traziRoutes, addressRoutes, passengerRoutes, driverRoutes, registrationRoutes, centralChatRoutes, ...orderRoutes],
  jobs: [
    { everyMs: 1000, run: advanceSearches },
    { everyMs: 1000, run: settleDeadlines },
  ],
  demo: () => import('./demo'),
};
