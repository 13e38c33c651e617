import { Hono } from 'hono';
import type { CidadeResumo } from '../../client/feed/records';
import { PRO_CAT_LABEL } from '../../common/professionals';
import { type Account, accounts, currentUser } from '../accounts/accounts';
import { cityOf } from '../accounts/cities';
import { isBlockedPair } from '../accounts/people';
import { busyGroups } from '../conversations/rooms/groups';
import { events, isOver } from '../local/events';
import { professionals } from '../local/professionals';
import { brandFor, runningBrands } from './brands';

/** Rows of each block. */
const SHOWN = 5;

const nextEvents = (viewer: Account | undefined, slug: string): CidadeResumo['eventos'] =>
  events
    .filter((event) => event.city === slug && !isOver(event) && !isBlockedPair(viewer?.id, event.author_sub))
    .sort((a, b) => a.starts_at - b.starts_at)
    .slice(0, SHOWN)
    .map(({ title, kind, starts_at, place, interested }) => ({
      titulo: title,
      tipo: kind === 'outro' ? '' : kind,
      quando: starts_at,
      local: place,
      interessados: interested.length,
    }));

const newestPros = (viewer: Account | undefined, slug: string): CidadeResumo['profissionais'] =>
  professionals
    .filter(({ city, sub }) => city === slug && !isBlockedPair(viewer?.id, sub))
    .slice(-SHOWN)
    .reverse()
    .map(({ sub, name, title, category, neighborhood }) => ({
      nome: name,
      verificado: accounts.get(sub)?.badge === 'azul',
      avatar: accounts.get(sub)?.picture ?? null,
      titulo: title,
      categoria: PRO_CAT_LABEL[category],
      bairro: neighborhood,
      nota: 0,
      avaliacoes: 0,
    }));

export const cityPageRoutes = new Hono().get('/api/cidade/:slug', (c) => {
  const city = cityOf(c.req.param('slug'));
  const viewer = currentUser(c);
  return c.json<Partial<CidadeResumo>>(
    city
      ? {
          cidade: { nome: city.name },
          grupos: busyGroups(viewer, city.slug, SHOWN),
          eventos: nextEvents(viewer, city.slug),
          profissionais: newestPros(viewer, city.slug),
          marcas: runningBrands().map(brandFor),
        }
      : {},
  );
});
