import { HOUR_MS } from '../../common/time';
import type { Feature } from '../core/feature';
import { brandRoutes } from './brands';
import { cityPageRoutes } from './city-page';
import { feedRoutes } from './feed';
import { highlightRoutes, recountAgedActivity } from './highlights';
import { inviteRoutes } from './invites';
import { commentRoutes } from './posts/comments';
import { deleteRoutes } from './posts/delete';
import { likeRoutes } from './posts/likes';
import { pinRoutes } from './posts/pinned';
import { pollRoutes } from './posts/polls';
import { reportRoutes } from './posts/reports';
import { requestRoutes } from './posts/requests';
import { savedRoutes } from './posts/saved';
import { oldPostViews, viewRoutes } from './posts/views';
import { searchRoutes } from './search';
import { oldShowings } from './showings';
import { tipRoutes } from './tips';
import { dropOldPostsFromTrending, trendingRoutes } from './trending';

export const feedFeature: Feature = {
  routes: [
    feedRoutes,
    viewRoutes,
    likeRoutes,
    commentRoutes,
    pollRoutes,
    savedRoutes,
    pinRoutes,
    requestRoutes,
    reportRoutes,
    deleteRoutes,
    trendingRoutes,
    highlightRoutes,
    searchRoutes,
    cityPageRoutes,
    inviteRoutes,
    brandRoutes,
    tipRoutes,
  ],
  jobs: [
    { everyMs: HOUR_MS, run: dropOldPostsFromTrending },
    { everyMs: HOUR_MS, run: recountAgedActivity },
    { everyMs: HOUR_MS, expired: oldShowings },
    { everyMs: HOUR_MS, expired: oldPostViews },
  ],
  demo: () => import('./demo'),
};
