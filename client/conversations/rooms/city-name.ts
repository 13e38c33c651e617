import { state } from '../../shell/state';

/** A city's name for people, also where the list of cities does not have it. */
export function nomeCidade(slug: string) {
  if (!slug || slug === 'todas') return 'Brasil inteiro';
  const known = state.cities.find((city) => city.slug === slug)?.name;
  return known ?? slug.split('-').map(capital).join(' ');
}

const capital = (word: string) => (word.length < 3 ? word.toUpperCase() : word.charAt(0).toUpperCase() + word.slice(1));
