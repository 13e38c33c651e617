import { html } from '../../shell/html';
import { state } from '../../shell/state';

const nameOf = (slug: string) => state.cities.find((city) => city.slug === slug)?.name;

/** A city's name on a card. The list of cities may arrive after the card, which then gets the name. */
export const cityName = (slug: string, unknown = 'Vedaz Idezave') => html`<span data-city="${slug}">${nameOf(slug) ?? unknown}</span>`;

/** Fills in the names that were waiting for the list of cities. */
export function drawCityNames() {
  for (const place of document.querySelectorAll<HTMLElement>('[data-city]')) {
    const name = nameOf(place.dataset.city ?? '');
    if (name) place.textContent = name;
  }
}
