import { parseReais, reaisToCents } from '../../../common/money';

/**
 * A typed amount in reais, 0 for an empty field. Throws what people read about anything else. The field is one for text: in one
 * for numbers some browsers make 490 of "4,90", and 1 of "1.000".
 */
export function requireReais(typed = '') {
  const reais = parseReais(typed);
  if (reais >= 0) return reais;
  throw new Error('Escreva o valor só com números e vírgula, como 49,90.');
}

/** The same in cents. */
export const requireCents = (typed?: string) => reaisToCents(requireReais(typed));
