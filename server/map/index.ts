import type { Feature } from '../core/feature';
import { mapRoutes } from './tiles';
import { saveMapCalls } from './usage';

export const mapFeature: Feature = { routes: [mapRoutes], jobs: [{ everyMs: 10_000, run: saveMapCalls }] };
