import type { Feature } from '../core/feature';
import { mapRoutes } from './tiles';

export const mapFeature: Feature = { routes: [mapRoutes] };
