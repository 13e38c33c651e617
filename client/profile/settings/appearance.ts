import { defaultCity } from '../../shell/boot/initial-city';
import { chooseCity, cidadeLabel, fillCitySelect, onCity } from '../../shell/city';
import { must } from '../../shell/dom/query';
import { element, html } from '../../shell/html';
import { state } from '../../shell/state';
import { setTheme } from '../../shell/ui/theme';
import { part } from './view';

/** A choice made by the same tap that takes the focus away comes first. */
const BLUR_WAIT_MS = 180;

for (const theme of ['light', 'dark'] as const) part(`settings-theme-${theme}`).addEventListener('click', () => setTheme(theme));
// The button in the top bar and the device change it, too.
new MutationObserver(cfgMarcarTema).observe(document.documentElement, { attributeFilter: ['data-theme'] });

/** Marks the theme on screen. */
export function cfgMarcarTema() {
  const isLight = document.documentElement.dataset.theme === 'light';
  part('settings-theme-light').ariaPressed = String(isLight);
  part('settings-theme-dark').ariaPressed = String(!isLight);
}

const cityButton = part('settings-city');

const showDefaultCity = () => (part('settings-city-name').textContent = cidadeLabel(defaultCity()));
onCity(showDefaultCity);
if (state.cities.length) showDefaultCity(); // else the list is still to come, and `onCity` reports it

cityButton.addEventListener('click', () => {
  const field = element(html`<span class="field"><select aria-label="Cidade padrão"></select></span>`);
  const select = must<HTMLSelectElement>('select', field);
  const close = () => {
    if (!field.isConnected) return;
    const hadFocus = document.activeElement === select;
    field.remove();
    cityButton.hidden = false;
    if (hadFocus) cityButton.focus();
  };
  fillCitySelect(select);
  select.value = defaultCity(); // not the city of this visit, which could then not be chosen
  cityButton.hidden = true;
  cityButton.after(field);
  select.focus();
  select.addEventListener('change', () => {
    chooseCity(select.value);
    close();
  });
  select.addEventListener('blur', () => window.setTimeout(close, BLUR_WAIT_MS));
});
