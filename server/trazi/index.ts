import { DAY_MS, MINUTE_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { addressRoutes } from './addresses';
import { deskRoutes } from './desk';
import { watchOperation } from './desk/alerts';
import { endGuarantees, founderRoutes } from './drivers/founders';
import { panelRoutes } from './drivers/panel';
import { walletRoutes } from './drivers/wallet';
import { orderRoutes, settleDeadlines } from './orders';
import { tellUnclearKeys } from './pix-key';
import { publicPages } from './public-pages';
import { centralChatRoutes } from './registrations/central-chat';
import { registrationRoutes } from './registrations/registrations';
import { driverRoutes, endShifts } from './rides/driver';
import { traziRoutes } from './rides/free-drivers';
import { advanceSearches } from './rides/offers';
import { passengerRoutes } from './rides/passenger';
import { endForgottenTrips } from './rides/rides';
import { partnerRoutes } from './stores';

export const traziFeature: Feature = {
  routes: [
    traziRoutes,
    addressRoutes,
    passengerRoutes,
    driverRoutes,
    registrationRoutes,
    centralChatRoutes,
    panelRoutes,
    walletRoutes,
    founderRoutes,
    deskRoutes,
    ...orderRoutes,
    publicPages,
    ...partnerRoutes,
  ],
  jobs: [
    { everyMs: 1000, run: advanceSearches },
    { everyMs: 1000, run: settleDeadlines },
    { everyMs: 5000, run: watchOperation },
    { everyMs: MINUTE_MS, run: endForgottenTrips },
    { everyMs: MINUTE_MS, run: endGuarantees },
    { everyMs: MINUTE_MS, run: endShifts },
    { everyMs: DAY_MS, run: tellUnclearKeys },
  ],
  demo: () => import('./demo'),
};
