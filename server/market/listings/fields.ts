import { CONDITIONS } from '../../../common/market';
import { reaisToCents } from '../../../common/money';
import { requireCity } from '../../accounts/cities';
import { type Fields, line, number, oneOf, text, whole } from '../../core/validate';
import type { Listing } from '../schema';

export const MAX_REAIS = 999_999.99;

/** What sellers say about a thing when they publish its listing, and when they change it. */
export const listingFields = {
  title: line(80, 'O título').refine((title) => title.length >= 3, 'Dê um título ao anúncio (mín. 3 letras).'),
  price: number(0, MAX_REAIS, 'O preço'),
  promo: number(0, MAX_REAIS, 'O preço promocional'),
  /** Empty: the seller keeps no count. */
  stock: whole(0, 9999, 'O estoque'),
  condition: oneOf(CONDITIONS, 'A condição').default('Usado'),
  category: text(60, 'A categoria'),
  city: text(60, 'A cidade'),
  contact: line(80, 'O contato'),
  pickupAddress: text(140, 'O endereço de retirada'),
  body: text(2000, 'A descrição'),
};

type Sent = Fields<typeof listingFields>;
/** The fields that have the name of their column. */
type Named = Omit<Sent, 'price' | 'promo' | 'pickupAddress'>;
type Columns = Pick<Listing, keyof Named | 'price_cents' | 'promo_cents' | 'pickup_address'>;

/** What a seller has sent, as columns. A field that is missing has none, so that a change leaves it as it is. */
export function columnsOf(sent: Sent): Columns;
export function columnsOf(sent: Partial<Sent>): Partial<Columns>;
export function columnsOf({ price, promo, pickupAddress, city, ...named }: Partial<Sent>): Partial<Columns> {
  return {
    ...named,
    ...(price !== undefined && { price_cents: reaisToCents(price ?? 0) }),
    ...(promo !== undefined && { promo_cents: reaisToCents(promo ?? 0) }),
    ...(pickupAddress !== undefined && { pickup_address: pickupAddress }),
    ...(city !== undefined && { city: requireCity(city) }),
  };
}

/** All that was written freely, for the word filter. */
export const writtenText = ({ condition, category, city, ...written }: Partial<Sent>) =>
  Object.values(written)
    .filter((value) => typeof value === 'string')
    .join('\n');
