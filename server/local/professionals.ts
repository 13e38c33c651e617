import { and, count, desc, eq, inArray, type SQL } from 'drizzle-orm';
import { Hono } from 'hono';
import type { ProfessionalCard } from '../../client/feed/records';
import type { ProEmDestaque, Profissional } from '../../client/local/records';
import { PRO_CAT_LABEL } from '../../common/professionals';
import { anybody, currentUser } from '../accounts/access';
import { notBlocked } from '../accounts/blocks';
import { pageInCity, shownInCity } from '../accounts/cities';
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
export function listProfessionals(
  viewer: Account | undefined,
  { city, where, limit }: { city?: string; where?: SQL; limit: number },
): Profissional[] {
  const visible = and(where, notBlocked(viewer?.id, professionals.sub));
  const order = desc(professionals.id);
  return db
    .select({ ad: professionals, badge: accounts.badge, picture: accounts.picture })
    .from(professionals)
    .innerJoin(accounts, eq(accounts.id, professionals.sub))
    .where(pageInCity(professionals, { city, where: visible, order, limit }))
    .orderBy(order)
    .limit(limit)
    .all()
    .map(({ ad, badge, picture }) => ({ ...ad, verified: badge === 'azul', avatarUrl: picture }));
}

export const proRoutes = new Hono()
  .get('/api/profissionais', anybody, (c) => {
    const city = c.req.query('cidade');
    return c.json<{ professionals: Profissional[]; total: number }>({
      professionals: listProfessionals(currentUser(c), { city, limit: pageSize(c) }),
      total: db.select({ total: count() }).from(professionals).where(shownInCity(city, professionals.city)).get()?.total ?? 0,
    });
  })

  /** The same people, as Discover lists them. */
  .get('/api/pros', anybody, (c) => {
    const found = listProfessionals(currentUser(c), { city: c.req.query('city'), limit: PROFESSIONALS_IN_DISCOVER });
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
