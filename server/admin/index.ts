import type { Feature } from '../core/feature';

export const adminFeature: Feature = { routes: [] };
