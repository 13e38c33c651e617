import { DAY_MS } from '../../common/time';
import { eraseSavedRecordings } from '../shell/device/unsent-files';
import type { Feature } from '../shell/feature';

const SAVED_RECORDING_MS = 3 * DAY_MS;

export const estudio: Feature = {
  views: [
    {
      name: 'estudio',
      title: 'Estúdio',
      path: /^\/estudio$/,
      nav: '/estudio',
      mode: 'full',
      open: async () => (await import('./view')).showStudio(),
    },
  ],
  deferred: [() => eraseSavedRecordings(Date.now() - SAVED_RECORDING_MS)],
};
