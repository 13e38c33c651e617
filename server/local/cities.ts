import { cityMeant } from '../accounts/cities';

const UF = /\s*[-,/–]\s*([a-z]{2})$/i;

/**
 * A city as somebody typed or chose it: "recife-pe", "Recife", "Jaboatão dos Guararapes - PE". The key is what cities are
 * compared by: the slug of one that the network has, the plain letters of any other name.
 */
export function readCity(typed: string) {
  const known = cityMeant(typed);
  if (known) return { key: known.slug, name: known.name, uf: known.uf ?? '' };
  const name = typed.replace(UF, '').trim();
  const key = name
    .normalize('NFD')
    .replace(/[^a-z ]/gi, '')
    .trim()
    .replace(/\s+/g, '-')
    .toLowerCase();
  return { key, name, uf: UF.exec(typed)?.[1]?.toUpperCase() ?? '' };
}
