import { formatDate } from '../../../common/dates';
import { formatCents } from '../../../common/money';
import { fillCitySelect } from '../../shell/city';
import { must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { state } from '../../shell/state';
import type { MarketRules } from '../records';
import { feira } from '../state';
import { form } from './view';

const categories = must<HTMLSelectElement>('#feira-category', form);
const cities = must<HTMLSelectElement>('#feira-city', form);

/** What a saved draft had chosen before the lists were there. */
const awaited = { category: '', city: '' };

export function chooseSaved(category = '', city = '') {
  Object.assign(awaited, { category, city });
  select(categories, category);
  select(cities, city);
}

/** Offers the categories that the server knows. What is chosen stays, or a half-written listing would change its category. */
export function fillCategories() {
  const chosen = categories.value || awaited.category;
  put(categories, html`${feira.categories.map((name) => html`<option value="${name}">${name}</option>`)}`);
  select(categories, chosen);
}

/** Where it will be for sale: the chosen city, until somebody picks another one here. */
export function fillCities() {
  if (!state.cities.length) return;
  const chosen = cities.dataset.picked ?? awaited.city;
  fillCitySelect(cities);
  select(cities, chosen || state.city);
}

cities.addEventListener('change', () => {
  cities.dataset.picked = cities.value;
});

function select(list: HTMLSelectElement, value: string) {
  if (value && [...list.options].some((option) => option.value === value)) list.value = value;
}

/** Says what the plans cost. Who may not publish for free now is offered the highlight. */
export function showPlans({ gratis_dias, pago_cents, pago_dias, pode_gratis, libera_em }: MarketRules) {
  const [free, paid] = ['free', 'pago'].map((plan) => must<HTMLInputElement>(`[name=feira-plan][value=${plan}]`, form)) as [
    HTMLInputElement,
    HTMLInputElement,
  ];
  const wait = !pode_gratis && libera_em && ` (libera em ${formatDate(libera_em)})`;
  label(paid, html`<b>Destaque</b> — ${formatCents(pago_cents)} por ${pago_dias} dias, aparece no topo da cidade`);
  label(free, html`<b>Grátis</b> — ${gratis_dias} dias no ar, 1 anúncio por vez${wait}`);
  if (free.disabled === pode_gratis) (pode_gratis ? free : paid).checked = true;
  free.disabled = !pode_gratis;
}

const label = (choice: HTMLInputElement, text: ReturnType<typeof html>) => put(choice.nextElementSibling as Element, text);
