import type { Feature } from '../core/feature';
import { vovovoRoutes } from './profiles';

export const vovovoFeature: Feature = { routes: [vovovoRoutes] };
