import { withoutAccents } from '../../../common/text';
import { Refusal } from '../errors';
import { TERMS } from './terms';

/** Only letters and digits, each word between blanks: " vendo cartao clonado ". */
const fold = (text: string) =>
  ` ${withoutAccents(text.normalize('NFKD'))
    .replace(/\p{Default_Ignorable_Code_Point}/gu, '')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()} `;

const terms = Object.entries(TERMS).flatMap(([reason, list]) => list.map((term) => ({ term, reason, folded: fold(term) })));

/** Whoever tells of an offence or a threat was mostly its victim, or warns of it. */
const QUOTES = /["\p{Pi}\p{Pf}]|(?<!\p{L})'/u;
const TELLING =
  / (?:ameac|berrou|cantou|cham(?:a[dmr]|ou)|comentou|deleg|denunci|diss|diz|escreveu|escrit|escut|fal(?:ar|ou)|grit|mand(?:ando|ou)|ouvi|pich|polici|racis|recebi|respond(?:eu|era)|xing|(?:estou|to) vendo )/;

/** The first listed term that a text holds, unless it is told. */
export function findTerm(text: string) {
  const folded = fold(text).replace(/ tiro de (?:agua|brinquedo|confete|nerf) /g, ' '); // a game, and with a rifle it is none
  if (QUOTES.test(text) || TELLING.test(folded)) return;
  return terms.find((term) => folded.includes(term.folded));
}

type Term = NonNullable<ReturnType<typeof findTerm>>;

export const refusalOf = ({ term, reason }: Term) =>
  new Refusal(400, `“${term}” não vai ao ar na Voralê, porque ${reason}. Mude esse trecho, ou ponha entre aspas o que outra pessoa disse.`);
