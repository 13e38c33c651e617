import type { Feature } from '../core/feature';
import { brandRoutes } from './brands';
import { cityPageRoutes } from './city-page';
import { commentRoutes } from './comments';
import { feedRoutes } from './feed';
import { inviteRoutes } from './invites';
import { momentRoutes } from './moments';
import { pollRoutes } from './polls';
import { reactionRoutes } from './reactions';
import { searchRoutes } from './search';
import { trendingRoutes } from './trending';
import { viewRoutes } from './views';

export const feedFeature: Feature = {
  routes: [
    trendingRoutes,
    cityPageRoutes,
    inviteRoutes,
    feedRoutes,
    viewRoutes,
    pollRoutes,
    commentRoutes,
    reactionRoutes,
    searchRoutes,
    brandRoutes,
    momentRoutes,
  ],
};
