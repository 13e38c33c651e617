import type { Feature } from '../core/feature';
import { datingLikeRoutes } from './likes';
import { datingProfileRoutes } from './own-profile';
import { datingPhotoRoutes } from './photos';
import { datingVerificationRoutes } from './verification';

export const vovovoFeature: Feature = {
  routes: [datingProfileRoutes, datingPhotoRoutes, datingVerificationRoutes, datingLikeRoutes],
  demo: () => import('./demo'),
};
