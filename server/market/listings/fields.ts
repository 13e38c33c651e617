import { CONDITIONS } from '../../../common/market';
import { number, oneOf, text } from '../../core/validate';

export const MAX_REAIS = 999_999.99;

/** What people write about a thing when they publish or change its listing. */
export const listingFields = {
  title: text(80, 'O título').refine((title) => title.length >= 3, 'Dê um título ao anúncio (mín. 3 letras).'),
  price: number(0, MAX_REAIS, 'O preço'),
  condition: oneOf(CONDITIONS, 'A condição').default('Usado'),
  city: text(60, 'A cidade'),
  contact: text(80, 'O contato'),
  pickupAddress: text(140, 'O endereço de retirada'),
  body: text(2000, 'A descrição'),
};
