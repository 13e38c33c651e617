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

type Reader<T> = (value: unknown, name: string) => T;
export type Read<S> = { [K in keyof S]: S[K] extends Reader<infer T> ? T : never };

/**
 * Reads the JSON body of a request. Only the fields that are named arrive, each of the kind that was asked for, so
 * nothing else that somebody sends can reach a record.
 */
export async function fields<S extends Record<string, Reader<unknown>>>(c: Context, shape: S): Promise<Read<S>> {
  const body: unknown = await c.req.json().catch(() => null);
  if (!body || typeof body !== 'object' || Array.isArray(body))
    throw new Refusal(400, 'Não entendemos o pedido. Atualize a página e tente de novo.');
  const read = Object.entries(shape).map(([name, reader]) => [
    name,
    reader(Object.hasOwn(body, name) ? body[name as never] : undefined, name),
  ]);
  return Object.fromEntries(read) as Read<S>;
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
  (min: number, max: number): Reader<number | null> =>
  (value, name) => {
    if (value === undefined || value === null || value === '') return null;
    const read = Number(value);
    if (!Number.isFinite(read) || read < min || read > max || typeof value === 'object')
      throw new Refusal(400, `Confira o valor de "${name}".`);
    return read;
  };

/** One of the words given; anything else gives the first. */
export const oneOf =
  <const W extends string>(...words: [W, ...W[]]): Reader<W> =>
  (value) =>
    words.find((word) => word === value) ?? words[0];

export const list =
  <T>(each: Reader<T>, max: number): Reader<T[]> =>
  (value, name) => {
    if (value === undefined || value === null) return [];
    if (!Array.isArray(value) || value.length > max) throw new Refusal(400, `Confira "${name}": são até ${max}.`);
    return value.map((entry) => each(entry, name));
  };

/** A record inside the body, read like the body itself, or null. */
export const record =
  <S extends Record<string, Reader<unknown>>>(shape: S): Reader<Read<S> | null> =>
  (value, name) => {
    if (value === undefined || value === null) return null;
    if (typeof value !== 'object' || Array.isArray(value)) throw new Refusal(400, `Confira "${name}".`);
    const read = Object.entries(shape).map(([key, reader]) => [
      key,
      reader(Object.hasOwn(value, key) ? value[key as never] : undefined, key),
    ]);
    return Object.fromEntries(read) as Read<S>;
  };

/** The query's page size, within reason. */
export const pageSize = (c: Context, usual = 20) => Math.min(Math.max(Math.trunc(Number(c.req.query('limit'))) || usual, 1), 50);
