import type { Feature } from '../core/feature';
import { datingLikeRoutes } from './likes';
import { datingProfileRoutes } from './own-profile';
import { datingPhotoRoutes } from './photos';

export const vovovoFeature: Feature = {
  routes: [datingProfileRoutes, datingPhotoRoutes, datingLikeRoutes],
  demo: () => import('./demo'),
};
