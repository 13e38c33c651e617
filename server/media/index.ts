import type { Feature } from '../core/feature';
import { appDownloadRoutes } from './app-download';
import { mediaRoutes } from './media';

export const mediaFeature: Feature = { routes: [appDownloadRoutes, mediaRoutes] };
