import type { Feature } from '../core/feature';
import { radioRoutes } from './channels';

export const radioFeature: Feature = { routes: [radioRoutes], demo: () => import('./demo') };
