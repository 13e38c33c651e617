import type { Feature } from '../core/feature';

export const adminFeature: Feature = { routes: [], demo: () => import('./demo') };
