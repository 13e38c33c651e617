import { UF_NOME } from '../../../../common/states';
import { loadCities, stateOf } from '../../city';
import { add, html } from '../../html';
import { state } from '../../state';

/** Adds the states that have cities to a select that holds only its placeholder, which stays chosen. */
export async function popularEstadosCadastro(states: HTMLSelectElement) {
  if (!state.cities.length) await loadCities().catch(() => {}); // it is retried in the background, and `onCity` reports it
  if (states.length > 1) return;
  const codes = [...new Set(state.cities.map(stateOf))].filter(Boolean).sort();
  add(
    states,
    html`${codes.map((code) => html`<option value="${code}">${code.toUpperCase()} — ${UF_NOME[code] ?? code.toUpperCase()}</option>`)}`,
  );
}

/** Offers the cities of the chosen state, or all of them. None is chosen for the person. */
export function filtrarCidadesPorEstado(states: HTMLSelectElement, cities: HTMLSelectElement) {
  const chosen = cities.value;
  const found = state.cities.filter((city) => !states.value || stateOf(city) === states.value);
  cities.length = 1; // the placeholder
  add(cities, html`${found.map(({ slug, name }) => html`<option value="${slug}">${name}</option>`)}`);
  cities.value = found.some(({ slug }) => slug === chosen) ? chosen : '';
}
