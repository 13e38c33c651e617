import type { FeedPage } from '../../client/feed/records';
import { Collection } from '../core/store';

/** A paid announcement in the feed, as the staff enter it. */
interface FeedAd {
  id: number;
  title: string;
  body: string;
  link: string;
  city: string;
  amount_cents: number;
  starts_at: number;
  ends_at: number;
  active: boolean;
}

export const ads = new Collection<FeedAd>('ads');

type Promotion = NonNullable<FeedPage['casa']>;

/** What the house itself has to say. */
export const promotions = new Collection<Promotion>('promotions');

/** The announcement on air in a city, if any: the newest. */
export function adFor(city: string): FeedPage['sponsored'] {
  const running = ads.filter((ad) => ad.active && ad.ends_at > Date.now() && (ad.city === 'todas' || ad.city === city)).at(-1);
  return running ? { title: running.title, body: running.body, link: running.link } : null;
}

/** Another one each day. */
export const promotionOfToday = (): FeedPage['casa'] => promotions.all()[Math.floor(Date.now() / 86_400_000) % promotions.size] ?? null;
