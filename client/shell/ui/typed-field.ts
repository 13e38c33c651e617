import { parseReais } from '../../../common/money';
import { RequestFailure } from '../request';

/** Stops a form like a refusal of the server, and takes whoever typed to the field. */
function refuse(field: HTMLInputElement, text: string): never {
  field.closest('details')?.setAttribute('open', '');
  field.focus();
  field.scrollIntoView({ block: 'center' }); // and not under the toast
  throw new RequestFailure(text, { error: text, campo: field.name }, 400);
}

/** The whole number in a field, such as "1.000"; null for an empty one. The field is one for text: one for numbers makes 1 of it. */
export function requireWhole(field: HTMLInputElement, min = 0, max = 1_000_000_000) {
  if (!field.value.trim()) return null;
  const count = parseReais(field.value);
  if (Number.isInteger(count) && count >= min && count <= max) return count;
  return refuse(field, `Escreva um número inteiro de ${min} a ${max.toLocaleString('pt-BR')}.`);
}

export const INVALID_TIME = 'Escolha um horário válido para agendar.';

/** The moment in a field for date and time; 0 for an empty one. A date without its time is refused: its value is empty, too. */
export const requireMoment = (field: HTMLInputElement) =>
  field.validity.badInput ? refuse(field, INVALID_TIME) : new Date(field.value).getTime() || 0;
