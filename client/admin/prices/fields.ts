import { RequestFailure } from '../../shell/request';
import { typedCents, typedNumber } from '../frame/typed-number';

/** What was typed into a field, from zero up. Anything else stops the form like a refusal of the server, which names the field too. */
export const requireNumber = (field: HTMLInputElement, label: string) => requireValid(typedNumber(field.value), field, label);

/** The same for an amount in reais; gives its cents. */
export const requireAmount = (field: HTMLInputElement, label: string) =>
  requireValid(field.value.trim() ? typedCents(field.value) : Number.NaN, field, label);

function requireValid(value: number, field: HTMLInputElement, label: string) {
  if (value >= 0) return value;
  throw new RequestFailure(`${label}: preencha com um número válido (zero ou mais).`, { campo: field.name }, 400);
}
