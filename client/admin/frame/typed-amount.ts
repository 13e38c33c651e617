import { parseReais, reaisToCents } from '../../../common/money';

/** A typed amount in cents, 0 for an empty field. Throws what people read about anything else. */
export function requireCents(typed: string) {
  const cents = reaisToCents(parseReais(typed));
  if (cents >= 0) return cents;
  throw new Error('Escreva o valor só com números e vírgula, como 49,90.');
}
