import type { Feature } from '../core/feature';
import { traziRoutes } from './rides/free-drivers';

export const traziFeature: Feature = { routes: [traziRoutes], demo: () => import('./demo') };
