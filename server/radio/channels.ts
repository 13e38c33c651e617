import { Hono } from 'hono';
import type { CanaisRadio, RadioCanal } from '../../client/radio/records';
import { member } from '../accounts/access';
import { cities } from '../accounts/cities';

/** A channel on which nobody speaks: until there is a radio, all are silent. */
const channel = (chave: string, nome: string): RadioCanal => ({ chave, nome, aoVivo: false, falante: '', ouvintes: 0 });

export const radioRoutes = new Hono().get('/api/radio/canais', member, (c) =>
  c.json<CanaisRadio>({
    nacional: channel('nacional', 'Brasil'),
    estados: [...new Set(cities.map(({ uf }) => uf ?? ''))].map((uf) => channel(`estado:${uf.toLowerCase()}`, uf)),
    cidades: cities.map(({ slug, name }) => channel(`cidade:${slug}`, name)),
    bairros: [],
    privadas: [],
  }),
);
