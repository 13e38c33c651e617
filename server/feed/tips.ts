import { desc } from 'drizzle-orm';
import { Hono } from 'hono';
import type { MomentoPraca } from '../../client/feed/records';
import { anybody } from '../accounts/access';
import { db } from '../core/db';
import { isOnAir } from './ads';
import { tips } from './schema';

export const tipRoutes = new Hono().get('/api/praca/momentos', anybody, (c) => {
  const { nome, oque, como, rota, cta, ico } = tips;
  const momentos = db
    .select({ nome, oque, como, rota, cta, ico })
    .from(tips)
    .where(isOnAir(tips))
    .orderBy(desc(tips.prioridade), tips.ends_at)
    .all();
  return c.json<{ momentos: MomentoPraca[] }>({ momentos });
});
