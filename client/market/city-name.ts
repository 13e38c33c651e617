import { cityOf } from '../shell/city';
import { html } from '../shell/html';

/** A city's name. One that is not in the list is made readable: "vila-nova-ba" gives "Vila Nova - Ba". */
export function feiraCityName(slug: string | null | undefined) {
  if (!slug || slug === 'todas') return 'Todas as cidades';
  const known = cityOf(slug);
  if (known) return known.name;
  const spaced = slug.replace(/-([a-z]{2})$/, ' - $1').replace(/(?<! )-(?! )/g, ' ');
  return spaced.replace(/(^|\s)\p{L}/gu, (letter) => letter.toUpperCase());
}

/** Where something is for sale. */
export const listingCity = (slug: string | null | undefined) => (!slug || slug === 'todas' ? 'Brasil inteiro' : feiraCityName(slug));

/** The same on a card, which may be drawn before the list of cities is there: the name is filled in then. */
export const cityLabel = (slug: string) => html`<span data-city="${slug}">${listingCity(slug)}</span>`;
