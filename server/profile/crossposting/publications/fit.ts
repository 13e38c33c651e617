import type { Estrategia } from '../../../../client/profile/records';

type Measure = (text: string) => number;

/** The single posts that a text becomes on a network with these limits; none where it is to stay here instead. */
export function fitText(text: string, strategy: Estrategia, [first, next]: [number, number], measure: Measure): string[] {
  if (measure(text) <= first) return [text];
  if (strategy === 'manter') return [];
  if (strategy === 'encurtar') return [`${takeStart(text, first - 1, measure).trimEnd()}…`];
  const parts: string[] = [];
  for (let rest = text; rest; ) {
    const part = takeStart(rest, parts.length ? next : first, measure);
    parts.push(part.trimEnd());
    rest = rest.slice(part.length).trimStart();
  }
  return parts;
}

/** The longest beginning within the limit; it ends with a paragraph or a sentence where that leaves little room unused, else with a word. */
function takeStart(text: string, limit: number, measure: Measure) {
  if (measure(text) <= limit) return text;
  let fits = 1;
  for (let tooLong = text.length; tooLong - fits > 1; ) {
    const middle = (fits + tooLong) >> 1;
    if (measure(text.slice(0, middle)) <= limit) fits = middle;
    else tooLong = middle;
  }
  const start = text.slice(0, fits);
  if (/^\s/.test(text.slice(fits))) return start;
  for (const [end, least] of [
    ['\n', 0.6],
    ['. ', 0.6],
    [' ', 0],
  ] as const) {
    const at = start.lastIndexOf(end);
    if (at > fits * least) return start.slice(0, at + end.length);
  }
  return start.isWellFormed() ? start : start.slice(0, -1); // half an emoji
}
