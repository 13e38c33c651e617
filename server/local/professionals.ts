import { and, count, desc, eq, inArray, type SQL } from 'drizzle-orm';
import { Hono } from 'hono';
import type { ProfessionalCard } from '../../client/feed/records';
import type { ProEmDestaque, Profissional } from '../../client/local/records';
import { PRO_CAT_LABEL } from '../../common/professionals';
import { anybody, currentUser } from '../accounts/access';
import { notBlocked } from '../accounts/blocks';
import { shownInCity } from '../accounts/cities';
import { type Account, accounts } from '../accounts/schema';
import { db } from '../core/db';
import { pageSize } from '../core/paging';
import { isOnline } from '../realtime/presence';
import { professionals } from './schema';

const PROFESSIONALS_IN_DISCOVER = 8;

/** What the posts that announce these professionals show of them. */
export function professionalCards(ids: number[]): ProfessionalCard[] {
  if (!ids.length) return [];
  const found = db.select().from(professionals).where(inArray(professionals.id, ids)).all();
  return found.map(({ id, name, title, servicesTags, city }) => ({ id, name, title, services_tags: servicesTags.join(', '), city }));
}

/** The newest ads that the viewer may see. */
export const listProfessionals = (viewer: Account | undefined, where: SQL | undefined, limit: number): Profissional[] =>
  db
    .select({ ad: professionals, badge: accounts.badge, picture: accounts.picture })
    .from(professionals)
    .innerJoin(accounts, eq(accounts.id, professionals.sub))
    .where(and(where, notBlocked(viewer?.id, professionals.sub)))
    .orderBy(desc(professionals.id))
    .limit(limit)
    .all()
    .map(({ ad, badge, picture }) => ({ ...ad, verified: badge === 'azul', avatarUrl: picture }));

export const proRoutes = new Hono()
  .get('/api/profissionais', anybody, (c) => {
    const inCity = shownInCity(c.req.query('cidade'), professionals.city);
    return c.json<{ professionals: Profissional[]; total: number }>({
      professionals: listProfessionals(currentUser(c), inCity, pageSize(c)),
      total: db.select({ total: count() }).from(professionals).where(inCity).get()?.total ?? 0,
    });
  })

  /** The same people, as Discover lists them. */
  .get('/api/pros', anybody, (c) => {
    const found = listProfessionals(currentUser(c), shownInCity(c.req.query('city'), professionals.city), PROFESSIONALS_IN_DISCOVER);
    return c.json<{ pros: ProEmDestaque[] }>({
      pros: found.map(({ sub, name, avatarUrl, title, category }) => ({
        sub,
        name,
        picture: avatarUrl,
        area_label: PRO_CAT_LABEL[category],
        headline: title,
        online: isOnline(sub),
      })),
    });
  });
