import { $, emojiBandeiras } from '../shell/helpers';
import { html, put } from '../shell/html';
import { icon } from '../shell/icon';
import { cidadeLabel } from '../shell/session';
import { state } from '../shell/state';

/** Draws the chooser. */
export function renderCityList() {
  const choices = [{ slug: 'todas', name: '🇧🇷 Brasil inteiro', uf: '' }, ...state.cities];
  put(
    $('#city-list') as HTMLElement,
    html`${choices.map(
      ({ slug, name, uf }) => html`
        <button class="row" data-choose-city="${slug}" aria-pressed="${slug === state.city}"><span class="grow"><span class="name">${emojiBandeiras(html`${name}`)}</span></span><span class="meta">${uf}</span></button>`,
    )}`,
  );
  const current = state.city === 'todas' ? 'Brasil' : cidadeLabel(state.city);
  const button = $('#city-current') as HTMLElement;
  button.ariaLabel = `${current}, trocar de cidade`;
  put(button, html`${current}${icon('chevron-down')}`);
}

/** Lets people choose whose feed they read. */
export function startCities(changed: () => void) {
  $('#city-list')?.addEventListener('click', ({ target }) => {
    const choice = (target as Element).closest<HTMLElement>('[data-choose-city]')?.dataset.chooseCity;
    if (!choice) return;
    state.city = choice;
    $('#cities')?.hidePopover();
    renderCityList();
    changed();
  });
}
