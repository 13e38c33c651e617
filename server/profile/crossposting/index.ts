import { HOUR_MS, MINUTE_MS } from '../../../common/time';
import type { Feature } from '../../core/feature';
import { credentialRoutes } from './credentials';
import { destinationRoutes } from './destinations';
import { readDueFeeds } from './feeds/import';
import { feedSourceRoutes } from './feeds/routes';
import { oauthRoutes } from './oauth';
import { sendDue } from './publications/deliver';
import { deleteOldFiles } from './publications/files';
import { planRoutes } from './publications/plan';
import { publishRoutes } from './publications/publish';
import { stateRoutes } from './state';

export const crossposting: Feature = {
  routes: [stateRoutes, destinationRoutes, feedSourceRoutes, planRoutes, publishRoutes, credentialRoutes, oauthRoutes],
  jobs: [
    { everyMs: 5000, run: sendDue },
    { everyMs: MINUTE_MS, run: readDueFeeds },
    { everyMs: HOUR_MS, run: deleteOldFiles },
  ],
};
