import { Hono } from 'hono';
import type { MarketCard } from '../../client/feed/records';
import type { MarketItem } from '../../client/market/records';
import { accounts, currentUser } from '../accounts/accounts';
import { shownIn } from '../accounts/cities';
import { isBlockedPair } from '../accounts/people';
import { pageOf } from '../core/fields';
import { Collection } from '../core/store';

/** Something for sale as its seller wrote it. What is known of the seller is added when it is sent. */
export interface Listing extends Omit<MarketItem, 'seller_name' | 'seller_picture' | 'seller_badge'> {
  /** When it leaves the market by itself. */
  ends_at: number;
  /** The partner channel that sells it. */
  canal: MarketCard['canal'];
}

export const listings = new Collection<Listing>('listings');

const isOnSale = ({ status, ends_at }: Listing) => status === 'ativo' && ends_at > Date.now();

/** What the post that announces a listing shows of it. */
export function marketCard(id: number | null): MarketCard | null {
  const listing = id && listings.get(id);
  if (!listing) return null;
  const { title, price_cents, status, boosted, canal, ends_at } = listing;
  return { id, title, price_cents, status, boosted, canal, ativo: isOnSale(listing), vencido: ends_at <= Date.now() };
}

function itemFor({ ends_at, canal, ...listing }: Listing): MarketItem {
  const seller = accounts.get(listing.seller_sub);
  return {
    ...listing,
    seller_name: seller?.name ?? 'Alguém',
    seller_picture: seller?.picture ?? null,
    seller_badge: seller?.badge ?? null,
  };
}

export const marketRoutes = new Hono().get('/api/market', (c) => {
  const viewer = currentUser(c);
  const found = listings.filter(
    (listing) => isOnSale(listing) && shownIn(c.req.query('city'), listing.city) && !isBlockedPair(viewer?.id, listing.seller_sub),
  );
  const { page, nextCursor } = pageOf(c, found, c.req.query('cursor'));
  return c.json({ items: page.map(itemFor), nextCursor });
});
