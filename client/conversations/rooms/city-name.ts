import { cityOf } from '../../shell/city';

/** A city's display name; one that the list of cities lacks is made from its slug. */
export function nomeCidade(slug: string) {
  if (!slug || slug === 'todas') return 'Brasil inteiro';
  return cityOf(slug)?.name ?? slug.split('-').map(capitalize).join(' ');
}

const capitalize = (word: string) => (word.length < 3 ? word.toUpperCase() : word.charAt(0).toUpperCase() + word.slice(1));
