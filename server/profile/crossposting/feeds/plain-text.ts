import { cleanText } from '../../../core/validate';

/** The accent in an entity's name, as the sign that combines with the letter before it: "&ccedil;" is c and a cedilla. */
const ACCENTS: Record<string, string> = {
  grave: '\u0300',
  acute: '\u0301',
  circ: '\u0302',
  tilde: '\u0303',
  uml: '\u0308',
  ring: '\u030a',
  cedil: '\u0327',
};

// biome-ignore format: a table
const SIGNS: Record<string, string> = {
  amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ', ndash: '–', mdash: '—', hellip: '…', bull: '•', middot: '·',
  ldquo: '“', rdquo: '”', lsquo: '‘', rsquo: '’', laquo: '«', raquo: '»', ordf: 'ª', ordm: 'º', deg: '°', euro: '€', copy: '©', reg: '®',
};

function decodeEntity(entity: string, name: string) {
  if (name.startsWith('#')) {
    const code = /^#x/i.test(name) ? Number.parseInt(name.slice(2), 16) : Number(name.slice(1));
    return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : '';
  }
  const [, letter = '', accent = ''] = /^([a-z])([a-z]+)$/i.exec(name) ?? [];
  return SIGNS[name] ?? (ACCENTS[accent] ? (letter + ACCENTS[accent]).normalize() : entity);
}

/** More than anybody reads of it here, and few enough that it takes no time. */
const MAX_MARKUP_LENGTH = 100_000;

/**
 * What a reader sees of a piece of HTML: its words, with a line for each paragraph. It comes from anybody's site, so each
 * pattern stops at the next "<" or takes all that is left: one that looks for a missing end again and again holds up the town.
 */
export const plainText = (markup: string) => {
  const text = markup
    .slice(0, MAX_MARKUP_LENGTH)
    .replace(/<(script|style)\b[\s\S]*?(<\/\1>|$)|<!--[\s\S]*?(-->|$)/gi, '')
    .replace(/\s{2,}|[^\S ]/g, ' ')
    .replace(/<(br|\/p|\/div|\/li|\/h\d)\b[^<>]*>/gi, '\n')
    .replace(/<\/?[a-z][^<>]*>/gi, '')
    .replace(/&(#x?[\da-f]+|\w+);/gi, decodeEntity);
  const lines = cleanText(text).split('\n');
  return lines
    .map((line) => line.trim())
    .filter(Boolean)
    .join('\n');
};
