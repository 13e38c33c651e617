import { loadCities } from '../../city';
import { add, html } from '../../html';
import type { City } from '../../records';
import { state } from '../../state';

/** The 27 federative units by their code. */
export const UF_NOME: Record<string, string> = {
  sp: 'São Paulo',
  rj: 'Rio de Janeiro',
  mg: 'Minas Gerais',
  es: 'Espírito Santo',
  pr: 'Paraná',
  sc: 'Santa Catarina',
  rs: 'Rio Grande do Sul',
  ba: 'Bahia',
  pe: 'Pernambuco',
  ce: 'Ceará',
  ma: 'Maranhão',
  pi: 'Piauí',
  rn: 'Rio Grande do Norte',
  pb: 'Paraíba',
  al: 'Alagoas',
  se: 'Sergipe',
  go: 'Goiás',
  df: 'Distrito Federal',
  mt: 'Mato Grosso',
  ms: 'Mato Grosso do Sul',
  am: 'Amazonas',
  pa: 'Pará',
  ro: 'Rondônia',
  ac: 'Acre',
  rr: 'Roraima',
  ap: 'Amapá',
  to: 'Tocantins',
};

const codeOf = ({ uf, slug }: City) => (uf ?? slug.match(/-([a-z]{2})$/)?.[1] ?? '').toLowerCase();

/** Adds the states that have cities to a select that holds only its placeholder, which stays chosen. */
export async function popularEstadosCadastro(states: HTMLSelectElement) {
  if (!state.cities.length) await loadCities().catch(() => {}); // the next opening tries again
  if (states.length > 1) return;
  const codes = [...new Set(state.cities.map(codeOf))].filter(Boolean).sort();
  add(
    states,
    html`${codes.map((code) => html`<option value="${code}">${code.toUpperCase()} — ${UF_NOME[code] ?? code.toUpperCase()}</option>`)}`,
  );
}

/** Offers the cities of the chosen state, or all of them. None is chosen for the person. */
export function filtrarCidadesPorEstado(states: HTMLSelectElement, cities: HTMLSelectElement) {
  const chosen = cities.value;
  const found = state.cities.filter((city) => !states.value || codeOf(city) === states.value);
  cities.length = 1; // the placeholder
  add(cities, html`${found.map(({ slug, name }) => html`<option value="${slug}">${name}</option>`)}`);
  cities.value = found.some(({ slug }) => slug === chosen) ? chosen : '';
}
