import { cityOf } from '../../shell/city';
import { spellSlug } from '../../shell/format';

/** A city's display name; one that the list of cities lacks is made from its slug. */
export function nomeCidade(slug: string) {
  if (!slug || slug === 'todas') return 'Brasil inteiro';
  return cityOf(slug)?.name ?? spellSlug(slug);
}
