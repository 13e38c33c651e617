import type { Feature } from '../core/feature';
import { eventRoutes } from './events';
import { proRoutes } from './professionals';

export const localFeature: Feature = { routes: [proRoutes, eventRoutes], demo: () => import('./demo') };
