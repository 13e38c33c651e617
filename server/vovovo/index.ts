import type { Feature } from '../core/feature';
import { datingLikeRoutes } from './likes';
import { datingProfileRoutes } from './profiles';

export const vovovoFeature: Feature = { routes: [datingProfileRoutes, datingLikeRoutes], demo: () => import('./demo') };
