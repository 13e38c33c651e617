import { hireRoutes } from './hires';
import { homeRoutes } from './home';
import { opportunityRoutes } from './opportunities';
import { panelRoutes } from './panel';

export const creatorsRoutes = [homeRoutes, panelRoutes, opportunityRoutes, hireRoutes];
