import type { Feature } from '../core/feature';
import { noticeChoiceRoutes } from './choices';
import { noticeRoutes } from './notices';
import { pushRoutes } from './push';

export const noticesFeature: Feature = { routes: [noticeRoutes, noticeChoiceRoutes, pushRoutes] };
