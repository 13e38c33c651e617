import { PRO_CAT_LABEL, type ProCategory } from '../../../common/professionals';
import { withoutAccents } from '../../../common/text';

/** The endings by which a trade, its people and its things differ: pintor and pintura, encanador and encanamento. */
const ENDING =
  /(?:aria|arias|eir[oa]s?|ador|adora|adores|amentos?|agem|istas?|icidade|ic[oa]s?|or|ora|ores|uras?|ad[oa]s?|acia|os?|as?|es|s)$/;

const MIN_STEM = 4;

/** What was typed, each longer word without its ending, for a search by the beginnings of words. */
const wordStems = (typed: string) =>
  withoutAccents(typed).replace(/[a-z]+/g, (word) => {
    const stem = word.replace(ENDING, '');
    return stem.length >= MIN_STEM ? stem : word;
  });

/** Trades that share a button in the strip of categories: its word finds both. By the stems of the words. */
const SAME_BUTTON = new Map([
  ['engenh', 'arquitet'],
  ['eletric', 'solar'],
  ['encan', 'hidraul'],
  ['pint', 'acabament'],
]);

/** What to search for: the words that were typed, and those of a trade that people look for together with theirs. */
export function searchesFor(typed: string) {
  const stems = wordStems(typed);
  return [...new Set([stems, stems.replace(/[a-z]+/g, (stem) => SAME_BUTTON.get(stem) ?? stem)])];
}

/** Words that people look for in a category, beside its name. */
const WORDS: Record<ProCategory, string> = {
  obras: 'reforma construção',
  juridico: 'advocacia contábil',
  domestico: 'casa doméstico',
  saude: 'cuidados',
  empresas: 'loja comércio',
};

export const categoryKeywords = (category: ProCategory) => `${category} ${PRO_CAT_LABEL[category]} ${WORDS[category]}`;
