import { eq } from 'drizzle-orm';
import { Hono } from 'hono';
import type { CidadeResumo } from '../../client/feed/records';
import { PRO_CAT_LABEL } from '../../common/professionals';
import { anybody, currentUser } from '../accounts/access';
import { cityOf } from '../accounts/cities';
import type { Account } from '../accounts/schema';
import { busyGroups } from '../conversations/rooms/lists';
import { listEvents } from '../local/events/list';
import { listProfessionals } from '../local/professionals/list';
import { events, professionals } from '../local/schema';
import { brandsOnAir } from './brands';

const ROWS_PER_BLOCK = 5;

const nextEvents = (viewer: Account | undefined, slug: string): CidadeResumo['eventos'] =>
  listEvents(viewer, { where: eq(events.city, slug), time: 'upcoming', limit: ROWS_PER_BLOCK }).map(
    ({ title, kind, starts_at, place, interested }) => ({
      titulo: title,
      tipo: kind === 'outro' ? '' : kind,
      quando: starts_at,
      local: place,
      interessados: interested,
    }),
  );

const newestProfessionals = (viewer: Account | undefined, slug: string): CidadeResumo['profissionais'] =>
  listProfessionals(viewer, { where: eq(professionals.city, slug), limit: ROWS_PER_BLOCK }).map((ad) => ({
    nome: ad.name,
    verificado: ad.verified,
    avatar: ad.avatarUrl,
    titulo: ad.title,
    categoria: PRO_CAT_LABEL[ad.category],
    bairro: ad.neighborhood,
    nota: ad.rating,
    avaliacoes: ad.reviewsCount,
  }));

export const cityPageRoutes = new Hono().get('/api/cidade/:slug', anybody, (c) => {
  const city = cityOf(c.req.param('slug'));
  if (!city) return c.json<Partial<CidadeResumo>>({});
  const viewer = currentUser(c);
  return c.json<CidadeResumo>({
    cidade: { nome: city.name },
    grupos: busyGroups(viewer, city.slug, ROWS_PER_BLOCK),
    eventos: nextEvents(viewer, city.slug),
    profissionais: newestProfessionals(viewer, city.slug),
    marcas: brandsOnAir(),
  });
});
