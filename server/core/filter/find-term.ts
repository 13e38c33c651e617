import { Refusal } from '../errors';
import { TERMS } from './terms';

/** Only letters and digits, each word between blanks: " vendo cartao clonado ". */
const fold = (text: string) =>
  ` ${text
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()} `;

const terms = Object.entries(TERMS).flatMap(([reason, list]) => list.map((term) => ({ term, reason, folded: fold(term) })));

/** The first listed term that a text holds. */
export function findTerm(text: string) {
  const folded = fold(text);
  return terms.find((term) => folded.includes(term.folded));
}

type Term = NonNullable<ReturnType<typeof findTerm>>;

export const refusalOf = ({ term, reason }: Term) =>
  new Refusal(400, `“${term}” não vai ao ar na Voralê, porque ${reason}. Mude esse trecho e envie de novo.`);
