import { cityOf } from '../../shell/city';
import { html } from '../../shell/html';

/** A city's name on a card. The list of cities may arrive after the card, which then gets the name. */
export const cityName = (slug: string, unknown = 'Vedaz Idezave') =>
  html`<span data-city="${slug}">${cityOf(slug)?.name ?? unknown}</span>`;

/** Fills in the names that were waiting for the list of cities. */
export function drawCityNames() {
  for (const place of document.querySelectorAll<HTMLElement>('[data-city]')) {
    const name = cityOf(place.dataset.city)?.name;
    if (name) place.textContent = name;
  }
}
