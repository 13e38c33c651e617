import { randomInt } from 'node:crypto';

/** Without the letters and digits that people mistake for each other. */
const CHARACTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';

/** A random code that can be read aloud and typed: 5 bits for each character. */
export const readableCode = (length: number) => Array.from({ length }, () => CHARACTERS[randomInt(CHARACTERS.length)]).join('');

/** A short code that people read to each other; `isTaken` says whether something has it already. */
export function newCode(isTaken: (code: string) => boolean): string {
  const code = readableCode(6);
  return isTaken(code) ? newCode(isTaken) : code;
}

/**
 * `base` itself, or with a number behind it, so that nobody else has it. The number gets a further digit with each attempt:
 * counted up from 2, the thousandth Ana would hold everybody up for a thousand questions.
 */
export function freeName(base: string, isTaken: (name: string) => boolean) {
  let name = base;
  for (let digits = 1; isTaken(name); digits++) name = base + (2 + randomInt(10 ** Math.min(digits, 9)));
  return name;
}
