import type { Point } from '../../common/geo';

/** A place in the town, as an address names it. */
export interface TownAddress extends Point {
  street: string;
  /** Empty where the place has none. */
  number: string;
  neighbourhood: string;
  /** A slug. */
  city: string;
  precision: 'numero' | 'interpolado' | 'rua' | 'local';
}

/** Where a typed address lies, such as "Rua do Sol, 120, Boa Vista"; nothing when it names no street of the city. */
export function locateAddress(_typed: string, _city: string): TownAddress | undefined {
  return undefined;
}
