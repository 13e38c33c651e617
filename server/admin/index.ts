import type { Feature } from '../core/feature';
import { audienceAdminRoutes } from './audience';
import { contentAdminRoutes } from './content';
import { inboxAdminRoutes } from './inbox';
import { planAdminRoutes } from './plans';
import { priceAdminRoutes } from './prices';
import { reportAdminRoutes } from './reports';
import { staffMemberRoutes } from './staff/members';
import { staffSigninRoutes } from './staff/signin';
import { userAdminRoutes } from './users';

export const adminFeature: Feature = {
  routes: [
    staffSigninRoutes,
    staffMemberRoutes,
    userAdminRoutes,
    reportAdminRoutes,
    inboxAdminRoutes,
    audienceAdminRoutes,
    contentAdminRoutes,
    priceAdminRoutes,
    planAdminRoutes,
  ],
  demo: () => import('./demo'),
};
