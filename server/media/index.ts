import type { Feature } from '../core/feature';
import { appDownloadRoutes } from './app-download';
import { mediaRoutes } from './routes';

export const mediaFeature: Feature = { routes: [appDownloadRoutes, mediaRoutes] };
