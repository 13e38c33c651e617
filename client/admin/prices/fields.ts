import { parseReais, reaisToCents } from '../../../common/money';
import { RequestFailure } from '../../shell/request';

/** What was typed into a field, from zero up. Anything else stops the form like a refusal of the server, which names the field too. */
export function requireNumber(field: HTMLInputElement, label: string) {
  const value = field.value.trim() ? parseReais(field.value) : Number.NaN;
  if (value >= 0) return value;
  throw new RequestFailure(`${label}: preencha com um número válido (zero ou mais).`, { campo: field.name }, 400);
}

/** The same for an amount in reais; gives its cents. */
export const requireAmount = (field: HTMLInputElement, label: string) => reaisToCents(requireNumber(field, label));
