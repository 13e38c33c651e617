import { Hono } from 'hono';
import type { ProfessionalCard } from '../../client/feed/records';
import type { ProEmDestaque, Profissional } from '../../client/local/records';
import { PRO_CAT_LABEL } from '../../common/professionals';
import { type Account, accounts, currentUser } from '../accounts/accounts';
import { shownIn } from '../accounts/cities';
import { isBlockedPair } from '../accounts/people';
import { Collection } from '../core/store';
import { isOnline } from '../realtime/presence';

/** What somebody offers, as they wrote it; the picture and the seal are the account's. */
export type Ad = Omit<Profissional, 'verified' | 'avatarUrl'>;

export const professionals = new Collection<Ad>('professionals');

/** What the post that announces a professional shows of them. */
export function professionalCard(id: number | null): ProfessionalCard | null {
  const ad = id && professionals.get(id);
  return ad ? { id, name: ad.name, title: ad.title, services_tags: ad.servicesTags.join(', '), city: ad.city } : null;
}

const professionalsIn = (city: string | undefined, viewer: Account | undefined) =>
  professionals.filter((ad) => shownIn(city, ad.city) && !isBlockedPair(viewer?.id, ad.sub)).reverse();

export const proRoutes = new Hono()
  .get('/api/profissionais', (c) => {
    const found = professionalsIn(c.req.query('cidade'), currentUser(c));
    return c.json({
      professionals: found.map((ad): Profissional => {
        const { badge, picture } = accounts.get(ad.sub) ?? {};
        return { ...ad, verified: badge === 'azul', avatarUrl: picture ?? null };
      }),
      total: found.length,
    });
  })

  /** The same people, as Discover lists them. */
  .get('/api/pros', (c) => {
    const found = professionalsIn(c.req.query('city'), currentUser(c)).slice(0, 8);
    return c.json({
      pros: found.map(
        ({ sub, name, title, category }): ProEmDestaque => ({
          sub,
          name,
          picture: accounts.get(sub)?.picture ?? null,
          area_label: PRO_CAT_LABEL[category],
          headline: title,
          online: isOnline(sub),
        }),
      ),
    });
  });
