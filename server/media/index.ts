import { DAY_MS, MINUTE_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { appDownloadRoutes } from './app-download';
import { mediaRoutes } from './routes';
import { deleteLostFiles, deleteUnusedFiles } from './unused';

export const mediaFeature: Feature = {
  routes: [appDownloadRoutes, mediaRoutes],
  jobs: [
    { everyMs: MINUTE_MS, run: deleteUnusedFiles },
    { everyMs: DAY_MS, run: () => void deleteLostFiles().catch(console.error) },
  ],
};
