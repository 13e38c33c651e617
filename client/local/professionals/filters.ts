import { citiesLoaded, cityOf } from '../../shell/city';
import { fillForm } from '../../shell/device/form-draft';
import { must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import type { City } from '../../shell/records';
import { showSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { formValues } from '../../shell/ui/form';
import { icon } from '../../shell/ui/icon';
import { PRO_CATEGORIAS } from './categories';
import { loadProfissionaisView } from './list';
import { type Ordem, prosState, resetFilters } from './state';
import { view } from './view';

const SEARCH_DELAY_MS = 320;

const searchField = must<HTMLInputElement>('#pro-search-input', view);
const categories = must('#pshop-cats', view);
/** The board of requests has chips, too. */
const chipRow = must('.pshop-chips', view);
const citySelect = must<HTMLSelectElement>('#pro-city-select', view);
const sheet = must<HTMLDialogElement>('#pro-modal-filtros', view);
const filterForm = must<HTMLFormElement>('#pro-filtros', sheet);

const chips = () => [...chipRow.querySelectorAll<HTMLButtonElement>('button.chip')];

function markChip(chosen?: HTMLElement) {
  for (const chip of chips()) chip.ariaPressed = String(chip === chosen);
}

function markCategory(chosen?: HTMLElement) {
  for (const button of categories.children) button.ariaPressed = String(button === chosen);
}

export function renderProCategorias() {
  if (categories.childElementCount) return;
  put(
    categories,
    html`${PRO_CATEGORIAS.map(
      ({ nome, ico }, i) => html`<button value="${i}" aria-pressed="false"><span class="sign">${icon(ico)}</span>${nome}</button>`,
    )}`,
  );
}

/** As the fields for a city suggest it. */
const withState = ({ slug, name }: City) => `${name} - ${slug.slice(-2).toUpperCase()}`;

/** Fills the select with the cities of the network, and shows which one the list is of. */
export async function preencherCidadesPro() {
  await citiesLoaded();
  const { cities } = state;
  put(
    citySelect,
    html`<option value="todas">Todas as cidades</option>${cities.map(({ slug, name }) => html`<option value="${slug}">${name}</option>`)}`,
  );
  put(must('#pro-cidades', view), html`${cities.map((city) => html`<option value="${withState(city)}">`)}`);
  showCity();
}

/** A city of the network, by any of its names. */
function findCity(typed: string) {
  const wanted = typed.toLowerCase();
  return state.cities.find((city) => [city.slug, city.name.toLowerCase(), withState(city).toLowerCase()].includes(wanted));
}

/** Somebody may have typed a city that the network does not have. */
function showCity() {
  const { cidade } = prosState;
  const value = findCity(cidade)?.slug ?? cidade;
  if (![...citySelect.options].some((option) => option.value === value)) citySelect.add(new Option(cidade, value));
  citySelect.value = value;
}

export function initFilters() {
  let searchTimer = 0;
  searchField.addEventListener('input', () => {
    window.clearTimeout(searchTimer);
    searchTimer = window.setTimeout(() => {
      // Other words take the place of a button's words and category; a category that was chosen by itself stays.
      if (categories.querySelector('[aria-pressed="true"]')) prosState.cat = 'todas';
      markCategory();
      prosState.q = searchField.value.trim();
      void loadProfissionaisView();
    }, SEARCH_DELAY_MS);
  });
  searchField.addEventListener('keydown', ({ key }) => key === 'Enter' && searchField.blur()); // the keyboard would cover the results

  categories.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button');
    const category = button && PRO_CATEGORIAS[Number(button.value)];
    if (!category) return;
    markCategory(button);
    Object.assign(prosState, { cat: category.cat, q: category.q });
    searchField.value = category.q;
    markChip(chips()[0]);
    must('#pshop-titulo-lista', view).scrollIntoView({ behavior: 'smooth', block: 'start' });
    void loadProfissionaisView();
  });

  chipRow.addEventListener('click', ({ target }) => {
    const chip = (target as Element).closest<HTMLButtonElement>('button.chip');
    if (!chip) return;
    const wasMarked = chip.ariaPressed === 'true';
    const { ordem = 'avaliacao', nota = '0', cat = 'todas' } = wasMarked ? {} : chip.dataset;
    markChip(wasMarked ? undefined : chip);
    markCategory();
    Object.assign(prosState, { ordem: ordem as Ordem, nota: Number(nota), cat });
    void loadProfissionaisView();
  });

  citySelect.addEventListener('change', () => {
    prosState.cidade = citySelect.value;
    void loadProfissionaisView();
  });

  must('#pro-btn-filtros', view).addEventListener('click', () => {
    showFilters();
    showSheet(sheet);
  });
  filterForm.addEventListener('submit', (event) => {
    event.preventDefault();
    const { cat = '', nota, cidade = '', ordem } = formValues(filterForm);
    Object.assign(prosState, { cat: cat || 'todas', nota: Number(nota), cidade: cidade || 'todas', ordem: ordem || 'avaliacao' });
    markChip();
    showCity();
    sheet.close();
    void loadProfissionaisView();
  });
  must('#filtro-limpar', sheet).addEventListener('click', () => {
    resetFilters();
    searchField.value = '';
    markCategory();
    markChip(chips()[0]);
    showCity();
    showFilters();
    void loadProfissionaisView();
  });
}

function showFilters() {
  const { cat, nota, cidade, ordem } = prosState;
  const city = cityOf(cidade)?.name ?? cidade;
  fillForm(filterForm, { cat, nota: String(nota), cidade: cidade === 'todas' ? '' : city, ordem });
}

/** Shows all professionals of one category, as after a request for it. */
export function chooseCategory(category: string) {
  Object.assign(prosState, { cat: category, q: '', nota: 0 });
  searchField.value = '';
  markCategory();
  markChip();
}

/** Shows one city, as a link asks for it. Anybody can write a link, and any other words would stand there as the page's own. */
export function chooseDirectoryCity(named: string) {
  const city = findCity(named);
  if (!city) return;
  prosState.cidade = city.slug;
  showCity();
}
