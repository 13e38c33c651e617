import type { Feature } from '../core/feature';

export const estudioFeature: Feature = { routes: [], demo: () => import('./demo') };
