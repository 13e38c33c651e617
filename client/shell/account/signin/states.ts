import { html, put } from '../../html';
import type { City } from '../../records';
import { loadCities } from '../../session';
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

/**
 * Fills a select with the states that have cities, after a first line for none where that is allowed. Without the list it
 * stays as it is, and whoever asks next tries again.
 */
export async function popularEstadosCadastro(states: HTMLSelectElement, none?: string) {
  if (!state.cities.length) await loadCities().catch(() => {});
  const codes = [...new Set(state.cities.map(codeOf))].filter(Boolean).sort();
  if (!codes.length || states.querySelector('option:not([value=""])')) return;
  put(
    states,
    html`${none && html`<option value="">${none}</option>`}${codes.map((code) => html`<option value="${code}">${code.toUpperCase()} — ${UF_NOME[code] ?? code.toUpperCase()}</option>`)}`,
  );
  states.dispatchEvent(new Event('change', { bubbles: true })); // the first one is chosen now
}

/** Leaves the cities of the chosen state in the other select. */
export function filtrarCidadesPorEstado(states: HTMLSelectElement, cities: HTMLSelectElement) {
  const found = state.cities.filter((city) => !states.value || codeOf(city) === states.value);
  put(cities, html`${found.map(({ slug, name }) => html`<option value="${slug}">${name}</option>`)}`);
}
