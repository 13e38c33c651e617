import { startOfBrazilianDay } from '../../../../common/dates';
import { DAY_MS, HOUR_MS } from '../../../../common/time';
import type { Clip } from '../../../demo/clips';
import type { town } from '../../../demo/people';
import type { Drawing } from '../../../demo/scenes/brushes';
import type { Tune } from '../../../demo/tunes';
import type { events, professionals } from '../../../local/schema';
import type { Listing } from '../../../market/schema';
import type { PostRow } from '../../schema';

type EventRow = typeof events.$inferSelect;
type Ad = typeof professionals.$inferSelect;
type Handle = keyof typeof town;

type Written = 'kind' | 'city' | 'neighborhood' | 'source_name' | 'recado_tema' | 'sensitive' | 'trazi_store' | 'blg_creator';

/** A post as it is written here. The town adds its time, its counts and its files. */
export interface Entry extends Partial<Pick<PostRow, Written>> {
  by: Handle;
  body: string;
  /** What the post announces becomes a record of its own. */
  market?: Sale;
  professional?: Offer;
  event?: Occasion;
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

type Sale = Pick<Listing, 'title' | 'price_cents' | 'category'> & Partial<Listing>;
type Offer = Pick<Ad, 'name' | 'title' | 'category' | 'servicesTags'>;
type Occasion = Pick<EventRow, 'title' | 'kind' | 'place' | 'starts_at'> & Partial<EventRow>;

export const sale = (title: string, price: number, category: string, more: Partial<Listing> = {}): Sale => ({
  title,
  price_cents: price * 100,
  category,
  ...more,
});

export const professional = (name: string, title: string, tags: string, category: Ad['category']): Offer => ({
  name,
  title,
  category,
  servicesTags: tags.split(', '),
});

/** Something that begins in some days, at a full hour in Brazil. */
export const event = (title: string, place: string, days: number, hour: number, more: Partial<EventRow> = {}): Occasion => ({
  ...{ title, place, kind: 'cultura', starts_at: startOfBrazilianDay(Date.now()) + days * DAY_MS + hour * HOUR_MS },
  ...more,
});
