import { chooseCity, cidadeLabel, citiesByState, citiesLoaded, onCity } from '../../shell/city';
import { must } from '../../shell/dom/query';
import { emojiBandeiras } from '../../shell/format';
import { html, put } from '../../shell/html';
import { state } from '../../shell/state';
import { icon } from '../../shell/ui/icon';

const choice = (slug: string, name: string) => html`
  <button class="chip" data-choose-city="${slug}" aria-pressed="${slug === state.city}">${emojiBandeiras(html`${name}`)}</button>`;

/** Names the chosen city on the buttons that open the chooser. */
function nameCity() {
  const current = state.city === 'todas' ? 'Brasil' : cidadeLabel(state.city);
  const button = must('#city-current');
  button.ariaLabel = `${current}, trocar de cidade`;
  put(button, html`${current}${icon('chevron-down')}`);
  must('#city-accordion span').textContent = cidadeLabel(state.city);
}

function renderCityList() {
  const { city } = state;
  put(
    must('#city-list'),
    html`
      <p>${choice('todas', '🇧🇷 Brasil inteiro')}</p>
      ${citiesByState().map(([uf, cities]) => html`<h3 class="meta">${uf}</h3><p>${cities.map(({ slug, name }) => choice(slug, name))}</p>`)}
      ${city !== 'todas' && html`<a class="btn quiet" href="/cidade/${city}">Página de ${cidadeLabel(city)} →</a>`}`,
  );
}

/** Lets people choose the city that every screen speaks of. */
export function startCities() {
  void citiesLoaded().then(() => state.cities.length && nameCity()); // the greeting does not wait for the first post
  onCity(nameCity);
  onCity(renderCityList);
  must('#city-list').addEventListener('click', ({ target }) => {
    const slug = (target as Element).closest<HTMLElement>('[data-choose-city]')?.dataset.chooseCity;
    if (!slug) return;
    must('#cities').hidePopover();
    chooseCity(slug);
  });
}
