import type { Line, Word } from 'tesseract.js';

/** What the places of words on a page tell about their meaning. */

const heightOf = ({ bbox }: Pick<Word, 'bbox'>) => bbox.y1 - bbox.y0;

/** Words that are much lower than the rest of their line. */
export function leaderDots({ words }: Line) {
  const tallest = Math.max(...words.map(heightOf));
  return words.filter((word) => heightOf(word) < tallest / 3);
}

/** The surest reading of a word, of those that stand in the same place. The price on the next line begins and ends there, too. */
export const surestReading = (word: Word, others: Word[]) =>
  others.find(
    ({ bbox: { x0, x1, y0, y1 }, confidence }) =>
      confidence > word.confidence &&
      Math.abs(x0 - word.bbox.x0) + Math.abs(x1 - word.bbox.x1) < heightOf(word) &&
      Math.abs(y0 + y1 - word.bbox.y0 - word.bbox.y1) < heightOf(word),
  ) ?? word;

const isPrice = ({ text }: Word) => /^\D{0,2}\d+[.,]\d{2}\D?$/.test(text);
/** A name with a wrong letter is seen at a glance, a wrong price is not. */
const MIN_PRICE_CONFIDENCE = 60;

/** The parts of a line that belong together: a price ends one, and so does a wide gap that no price follows. */
function piecesOf({ words }: Line) {
  const pieces: Word[][] = [];
  for (const word of words.filter(({ text }) => /[\p{L}\d]/u.test(text))) {
    const last = pieces.at(-1)?.at(-1);
    const isApart = !last || isPrice(last) || (word.bbox.x0 - last.bbox.x1 > 2.5 * heightOf(last) && !/\d|R\$/.test(word.text));
    if (isApart) pieces.push([word]);
    else pieces.at(-1)?.push(word);
  }
  return pieces;
}

/** The text, column by column, with an empty line where the menu leaves room. A line whose number is a guess is left out. */
export function textOf(lines: Line[]) {
  const pieces = lines.map(piecesOf);
  const startOf = ([first]: Word[]) => first?.bbox.x0 ?? 0;
  // Where two prices share a line, the second one's name begins a column.
  const secondColumn = Math.min(
    ...pieces.map((line) => line.filter((piece) => piece.some(isPrice))).flatMap(([, second]) => (second ? startOf(second) : [])),
  );
  const columns = [false, true].map((isSecond) => pieces.flat().filter((piece) => startOf(piece) >= secondColumn === isSecond));
  return columns.map(columnText).join('\n\n');
}

function columnText(pieces: Word[][]) {
  const tops = pieces.map((words) => Math.min(...words.map(({ bbox }) => bbox.y0)));
  const steps = tops.slice(1).map((top, i) => top - (tops[i] as number));
  const usualStep = [...steps].sort((a, b) => a - b)[Math.floor(steps.length / 2)] ?? 0;
  return pieces
    .map((words, i) => {
      const isSure = words.every(({ text, confidence }) => !/\d/.test(text) || confidence >= MIN_PRICE_CONFIDENCE);
      return ((steps[i - 1] ?? 0) > usualStep * 1.4 ? '\n' : '') + (isSure ? words.map(({ text }) => text).join(' ') : '');
    })
    .join('\n');
}
