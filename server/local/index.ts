import { MINUTE_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { eventRoutes } from './events';
import { checkinRoutes } from './events/checkin';
import { organizerRoutes } from './events/organizer';
import { publishRoutes } from './events/publish';
import { professionalRoutes } from './professionals';
import { adRoutes } from './professionals/ads';
import { requestRoutes } from './requests';
import { ticketRoutes } from './tickets';
import { warnHolders } from './tickets/holder';

export const localFeature: Feature = {
  routes: [professionalRoutes, adRoutes, requestRoutes, eventRoutes, publishRoutes, checkinRoutes, organizerRoutes, ...ticketRoutes],
  jobs: [{ everyMs: MINUTE_MS, run: warnHolders }],
  demo: () => import('./demo'),
};
