import { menuImportRoutes } from './menu/import';
import { panelRoutes } from './panel';
import { productRoutes } from './products';
import { storeRoutes } from './store';

export { kindOfStore, storeOf } from './store';

export const partnerRoutes = [panelRoutes, storeRoutes, productRoutes, menuImportRoutes];
