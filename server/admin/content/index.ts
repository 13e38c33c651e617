import { Hono } from 'hono';
import { adAdminRoutes } from './ads';
import { brandAdminRoutes } from './brands';
import { marketAdminRoutes } from './market';
import { tipAdminRoutes } from './tips';

export const contentAdminRoutes = new Hono()
  .route('/', marketAdminRoutes)
  .route('/', adAdminRoutes)
  .route('/', brandAdminRoutes)
  .route('/', tipAdminRoutes);
