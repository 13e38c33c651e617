import type { EventCard, MarketCard, ProfessionalCard } from '../../../client/feed/post';
import type { PostRecord } from '../../posts';
import type { Clip } from '../clips';
import type { town } from '../people';
import type { Drawing } from '../scenes/brushes';
import type { Tune } from '../tunes';

type Handle = keyof typeof town;

type Written =
  | 'kind'
  | 'city'
  | 'neighborhood'
  | 'source_name'
  | 'recado_tema'
  | 'sensitive'
  | 'market'
  | 'professional'
  | 'event'
  | 'trazi_store'
  | 'blg_creator';

/** A post as it is written here. The town adds its time, its counts and its files. */
export interface Entry extends Partial<Pick<PostRecord, Written>> {
  by: Handle;
  body: string;
  photos?: Drawing[];
  clip?: Clip;
  /** A voice note on the radio. */
  note?: Tune;
  /** A question, and how many in a hundred chose each answer. */
  poll?: [question: string, ...options: [text: string, share: number][]];
  /** What another post shares this one by, further up. */
  name?: string;
  shares?: string;
  /** How many people like it. */
  loved: number;
  resolved?: boolean;
  /** "handle: text" for each comment; "> " answers the one above, "★ " marks the best answer. */
  talk?: string[];
}

// Until the features that own them bring their own, these records have no more than what a card shows.

let last = 0;

export const sale = (title: string, price: number, more: Partial<MarketCard> = {}): MarketCard => ({
  id: ++last,
  title,
  price_cents: price * 100,
  status: 'ativo',
  ativo: true,
  vencido: false,
  boosted: false,
  canal: null,
  ...more,
});

export const professional = (name: string, title: string, services_tags: string): ProfessionalCard => ({
  id: ++last,
  name,
  title,
  services_tags,
  city: '',
});

/** Something that begins in some days, at a full hour. */
export const event = (title: string, place: string, days: number, hour: number): EventCard => {
  const start = new Date();
  start.setDate(start.getDate() + days);
  return { id: ++last, title, starts_at: start.setHours(hour, 0, 0, 0), place };
};
