import { spellSlug } from '../format';

/** Selects a value in a list. Until the list's own options have arrived, one of its own stands for it. */
export function choose(list: HTMLSelectElement, value: string) {
  list.value = value;
  if (list.value !== value) list.add(new Option(spellSlug(value), value, false, true));
}
