import { ownRoute } from '../../../common/routes';
import { text, whole } from '../../core/validate';

const isWebAddress = (typed: string) => /^https?:\/\/[^\s/\\]/i.test(typed) && URL.canParse(typed);

/** Where an advertiser's link leads: a page of the web, or nowhere. */
export const webLink = text(500, 'O link').refine(
  (typed) => !typed || isWebAddress(typed),
  'O link precisa ser um endereço completo, que começa com https://.',
);

/** A page of this app. */
export const ownPath = text(200, 'O caminho').refine(
  (typed) => typed === '/' || ownRoute(typed) !== '/',
  'Em “Para onde leva”, escreva um caminho da Voralê que começa com uma barra, como /trazi.',
);

export const airDays = whole(1, 365, 'O número de dias');
