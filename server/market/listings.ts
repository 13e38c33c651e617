import { and, desc, eq, gt, inArray } from 'drizzle-orm';
import { Hono } from 'hono';
import type { MarketCard } from '../../client/feed/records';
import type { MarketItem } from '../../client/market/records';
import { anybody, currentUser } from '../accounts/access';
import { notBlocked } from '../accounts/blocks';
import { pageInCity } from '../accounts/cities';
import { accounts } from '../accounts/schema';
import { db } from '../core/db';
import { paginate } from '../core/paging';
import { listings } from './schema';

/** What the posts that announce these listings show of them. */
export function marketCards(ids: number[]): MarketCard[] {
  if (!ids.length) return [];
  const found = db.select().from(listings).where(inArray(listings.id, ids)).all();
  return found.map(({ id, title, price_cents, status, boosted, canal, ends_at }) => {
    const vencido = ends_at <= Date.now();
    return { id, title, price_cents, status, boosted, canal, ativo: status === 'ativo' && !vencido, vencido };
  });
}

export const marketRoutes = new Hono().get('/api/market', anybody, (c) => {
  const onSale = and(eq(listings.status, 'ativo'), gt(listings.ends_at, Date.now()));
  const visible = notBlocked(currentUser(c)?.id, listings.seller_sub);
  const order = desc(listings.id);
  const { page, nextCursor } = paginate(c, listings.id, (older, limit) =>
    db
      .select({ listing: listings, seller: { seller_name: accounts.name, seller_picture: accounts.picture, seller_badge: accounts.badge } })
      .from(listings)
      .innerJoin(accounts, eq(accounts.id, listings.seller_sub))
      .where(pageInCity(listings, { city: c.req.query('city'), where: and(onSale, visible, older), order, limit }))
      .orderBy(order)
      .limit(limit)
      .all()
      .map(({ listing: { ends_at, canal, ...listing }, seller }) => ({ ...listing, ...seller })),
  );
  return c.json<{ items: MarketItem[]; nextCursor: string | null }>({ items: page, nextCursor });
});
