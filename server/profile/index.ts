import type { Feature } from '../core/feature';
import { profileRoutes } from './profile';

export const profileFeature: Feature = { routes: [profileRoutes], demo: () => import('./demo') };
