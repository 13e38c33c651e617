import type { Context } from 'hono';

/** What a person is told when something is refused; `data` goes along for the screen, beside `error`. */
export class Refusal extends Error {
  constructor(
    readonly status: 400 | 401 | 403 | 404 | 409 | 410 | 413 | 415 | 422 | 429,
    message: string,
    readonly data: Record<string, unknown> = {},
  ) {
    super(message);
  }
}

type Reader<T> = (value: unknown) => T;
type Shape = Record<string, Reader<unknown>>;
export type Read<S> = { [K in keyof S]: S[K] extends Reader<infer T> ? T : never };

/**
 * Reads the JSON body of a request. Only the fields that are named arrive, each of the kind that was asked for, so
 * nothing else that somebody sends can reach a record.
 */
export const fields = async <S extends Shape>(c: Context, shape: S) => readRecord(await c.req.json().catch(() => null), shape);

function readRecord<S extends Shape>(sent: unknown, shape: S) {
  if (!sent || typeof sent !== 'object' || Array.isArray(sent))
    throw new Refusal(400, 'Não entendemos o pedido. Atualize a página e tente de novo.');
  const own = new Map(Object.entries(sent)); // what every object inherits was not sent
  return Object.fromEntries(Object.entries(shape).map(([name, read]) => [name, read(own.get(name))])) as Read<S>;
}

// Zero-width characters, direction overrides and control characters show nothing or move what follows them.
// The joiner U+200D stays: family emoji are made with it.
const INVISIBLE = /[\p{Cc}\u00ad\u061c\u180e\u200b\u200c\u200e\u200f\u202a-\u202e\u2060-\u2064\u2066-\u206f\ufeff]/gu;

/** What a person wrote, without what nobody can see; line breaks stay. */
export const cleanText = (value: string) =>
  value
    .toWellFormed()
    .replace(/\r\n?/g, '\n')
    .replace(INVISIBLE, (mark) => (mark === '\n' || mark === '\t' ? mark : ''))
    .trim();

/** A text of at most `max` characters; missing gives an empty one. */
export const text =
  (max: number, called = 'O texto'): Reader<string> =>
  (value) => {
    if (value === undefined || value === null) return '';
    if (typeof value !== 'string') throw new Refusal(400, `${called} veio em um formato que não entendemos.`);
    const clean = cleanText(value);
    if (clean.length > max) throw new Refusal(400, `${called} pode ter até ${max} caracteres.`);
    return clean;
  };

/** A password: exactly as typed. */
export const secret: Reader<string> = (value) => {
  if (typeof value !== 'string' || value.length > 200) throw new Refusal(400, 'Confira a senha: ela pode ter até 200 caracteres.');
  return value;
};

export const flag: Reader<boolean> = (value) => value === true;

/** A number within its limits, or null when there is none. */
export const number =
  (min: number, max: number, called = 'Um valor', fits = Number.isFinite): Reader<number | null> =>
  (value) => {
    if (value === undefined || value === null || value === '') return null;
    const read = typeof value === 'string' && value.trim() ? Number(value) : value;
    if (typeof read !== 'number' || !fits(read) || read < min || read > max)
      throw new Refusal(400, `${called} não está certo. Confira e tente de novo.`);
    return read;
  };

/** The same for what has no fractions: cents, counts, ids, moments. */
export const whole = (min: number, max: number, called?: string) => number(min, max, called, Number.isSafeInteger);

/** One of the words given; anything else gives the first. */
export const oneOf =
  <const W extends string>(...words: [W, ...W[]]): Reader<W> =>
  (value) =>
    words.find((word) => word === value) ?? words[0];

export const list =
  <T>(each: Reader<T>, max: number, called = 'A lista'): Reader<T[]> =>
  (value) => {
    if (value === undefined || value === null) return [];
    if (!Array.isArray(value)) throw new Refusal(400, `${called} veio em um formato que não entendemos.`);
    if (value.length > max) throw new Refusal(400, `${called} pode ter até ${max} itens.`);
    return value.map(each);
  };

/** A record inside the body, read like the body itself, or null. */
export const record =
  <S extends Shape>(shape: S): Reader<Read<S> | null> =>
  (value) =>
    value === undefined || value === null ? null : readRecord(value, shape);

/** The query's page size, within reason. */
export const pageSize = (c: Context, usual = 20) => Math.min(Math.max(Math.trunc(Number(c.req.query('limit'))) || usual, 1), 50);

/**
 * A page of records, the newest first. The cursor is the last record of the page before, so what is added meanwhile neither
 * repeats nor hides anything.
 */
export function pageOf<T extends { id: number }>(c: Context, records: T[], cursor: string | undefined, usual?: number) {
  const limit = pageSize(c, usual);
  const before = Number(cursor) || Number.POSITIVE_INFINITY;
  const found = records
    .filter(({ id }) => id < before)
    .slice(-limit - 1)
    .reverse();
  const page = found.slice(0, limit);
  return { page, nextCursor: found.length > limit ? String(page.at(-1)?.id) : null };
}
