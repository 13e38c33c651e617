import { Hono } from 'hono';
import type { CanaisRadio, RadioCanal } from '../../client/radio/records';
import { member } from '../accounts/access';
import { cities } from '../accounts/cities';

/** A channel on which nobody speaks: until there is a radio, all are silent. */
const channel = (chave: string, tipo: RadioCanal['tipo'], nome: string): RadioCanal => ({
  chave,
  nome,
  tipo,
  detalhe: '',
  aoVivo: false,
  falante: '',
  ouvintes: 0,
});

export const radioRoutes = new Hono().get('/api/radio/canais', member, (c) =>
  c.json<CanaisRadio>({
    nacional: channel('br', 'nacional', 'Rádio Geral'),
    estados: [...new Set(cities.map(({ uf }) => uf ?? ''))].map((uf) => channel(`br:${uf.toLowerCase()}`, 'estado', uf)),
    cidades: cities.map(({ slug, name }) => channel(`cidade:${slug}`, 'cidade', name)),
    bairros: [],
    socorro: [],
    favoritos: [],
    salas: [],
    privadas: [],
    grupos: [],
    selo: { ativo: false },
  }),
);
