import type { Feature } from '../core/feature';
import { eventRoutes } from './events';
import { publishRoutes } from './events/publish';
import { professionalRoutes } from './professionals';
import { adRoutes } from './professionals/ads';
import { requestRoutes } from './requests';
import { ticketRoutes } from './tickets';

export const localFeature: Feature = {
  routes: [professionalRoutes, adRoutes, requestRoutes, eventRoutes, publishRoutes, ...ticketRoutes],
  demo: () => import('./demo'),
};
