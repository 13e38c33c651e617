import { Hono } from 'hono';
import type { Audiencia, Metricas } from '../../../client/admin/audience/records';
import type { RespostaRadar } from '../../../client/admin/radar/records';
import { requireUser, staff } from '../../accounts/access';
import { readAudience } from './audience';
import { readMetrics } from './metrics';
import { citiesWithData, readRadar } from './radar';

const PERIODS = [7, 30, 90];

export const audienceAdminRoutes = new Hono()
  .get('/api/admin/analytics', staff('painel'), (c) => {
    const days = Number(c.req.query('days'));
    return c.json<Audiencia>(readAudience(PERIODS.includes(days) ? days : 7));
  })

  .get('/api/admin/metrics', staff('painel'), (c) => c.json<Metricas>(readMetrics()))

  /** Without a city it is the asking person's own, if anything happens there. */
  .get('/api/admin/radar', staff('painel'), (c) => {
    const cidades = citiesWithData();
    const find = (slug?: string) => cidades.find((city) => city.slug === slug);
    const cidade = find(c.req.query('city')) ?? find(requireUser(c).city) ?? cidades[0] ?? null;
    return c.json<RespostaRadar>({ cidades, cidade, radar: cidade && readRadar(cidade.slug) });
  });
