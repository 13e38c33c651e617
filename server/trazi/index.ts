import type { Feature } from '../core/feature';
import { traziRoutes } from './drivers';

export const traziFeature: Feature = { routes: [traziRoutes], demo: () => import('./demo') };
