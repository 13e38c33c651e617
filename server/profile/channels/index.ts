import type { Feature } from '../../core/feature';
import { sortReceivedPosts } from './posts';
import { partnerChannelRoutes } from './routes';
import { keepReading } from './updates';

export const partnerChannelsFeature: Feature = {
  routes: [partnerChannelRoutes],
  jobs: [
    { everyMs: 1000, run: keepReading },
    { everyMs: 2000, run: sortReceivedPosts },
  ],
};
