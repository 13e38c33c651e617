import type { Point } from '../../common/geo';
import { findAddresses, type TownAddress } from './streets';

export { nearestAddress, type TownAddress } from './streets';

/** A typed address in its parts. People write "Rua do Sol, 120 - Boa Vista" and the app "Rua do Sol · 120 · Boa Vista". */
export function parseAddress(typed: string) {
  const [first = '', ...rest] = typed.split(/\s*[,;·\n]\s*|\s+[-–]\s+/).filter(Boolean);
  const isNumber = (part: string) => /^(?:n\S{0,2}\s*)?\d{1,6}\s?[a-z]?$/i.test(part);
  const inStreet = /^(.*\D)\s+(\d{1,6}[a-z]?)$/i.exec(first);
  const number = rest.find(isNumber)?.replace(/^\D+|\s/g, '') ?? inStreet?.[2] ?? '';
  return { street: inStreet?.[1] ?? first, number, others: rest.filter((part) => !isNumber(part)) };
}

/**
 * Where a typed address lies, such as "Rua do Sol, 120, Boa Vista"; nothing when it names no street of the city. Names
 * return all over a city: the place nearest to `near` is meant, or else to the middle of the city.
 */
export function locateAddress(typed: string, city: string, near?: Point): TownAddress | undefined {
  const { street, number, others } = parseAddress(typed);
  const options = { city, near, whole: true, limit: 1 };
  for (const neighbourhood of others) {
    const [found] = findAddresses({ street, number, neighbourhood }, options);
    if (found) return found;
  }
  return findAddresses({ street, number }, options)[0];
}
