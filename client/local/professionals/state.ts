import { state } from '../../shell/state';
import type { Profissional } from '../records';

export type Ordem = 'avaliacao' | 'avaliacoes' | 'novos';

const DEFAULTS = { cat: 'todas', q: '', cidade: 'todas', nota: 0, ordem: 'avaliacao' as Ordem };

/** What the directory shows. It lives as long as the page. */
export const prosState = {
  ...DEFAULTS,
  /** The accounts of professionals who paid to be seen. */
  boostedPros: new Set<string>(),
  /** What the list shows. */
  prosLista: [] as Profissional[],
};

/** The app's city that the filter has taken over. */
let followedCity = '';

/** Takes over a city that was chosen in the app, and gives whether there is one. Until the next, the filter may say something else. */
export function followCity() {
  if (followedCity === state.city) return false;
  followedCity = prosState.cidade = state.city;
  return true;
}

export const resetFilters = () => Object.assign(prosState, DEFAULTS);
