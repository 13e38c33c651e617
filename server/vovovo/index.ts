import type { Feature } from '../core/feature';
import { datingDeckRoutes } from './deck';
import { datingInteractionRoutes } from './interactions';
import { datingLikeRoutes } from './likes';
import { datingProfileRoutes } from './own-profile';
import { datingPhotoRoutes } from './photos';
import { datingVerificationRoutes } from './verification';

export const vovovoFeature: Feature = {
  routes: [
    ...[datingProfileRoutes, datingPhotoRoutes, datingVerificationRoutes],
    ...[datingDeckRoutes, datingLikeRoutes, datingInteractionRoutes],
  ],
  demo: () => import('./demo'),
};
