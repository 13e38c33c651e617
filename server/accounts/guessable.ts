import { Refusal } from '../core/errors';
import { phoneDigits } from './accounts';
import { cities } from './cities';
import type { Account } from './schema';

const plainOf = (text: string) =>
  text
    .normalize('NFD')
    .replace(/[^\p{L}\p{N}]/gu, '')
    .toLowerCase();

/** Shown to whoever needs a better one, and so nobody's any more. */
const EXAMPLE = 'rede azul janeiro';

/** What people choose most, alone or with some digits behind it. A stranger who tries one of these on every name in a town is let in. */
const COMMON = new Set([
  ...`abc abcd admin amor brasil corinthians cruzeiro deus deusefiel familia felicidade flamengo futebol gremio iloveyou jesus jesuscristo
  minhasenha mudar palmeiras password princesa qwe qwerty santos senha sucesso teamo teste vasco
  010203 102030 112233 123321 123654 142536 147258 159753
  vorale trazi`.split(/\s+/),
  plainOf(EXAMPLE),
  ...cities.map(({ name }) => plainOf(name)),
]);
const ROWS = ['01234567890', 'abcdefghijklmnopqrstuvwxyz', 'qwertyuiop', 'asdfghjkl', 'zxcvbnm'];

export type Person = Partial<Pick<Account, 'name' | 'username' | 'email' | 'phone' | 'birthdate'>>;

/** What everybody can read or find out about somebody. */
function knownOf({ name = '', username = '', email = '', phone = '', birthdate = '' }: Person) {
  const [year = '', month = '', day = ''] = birthdate.split('-');
  const digits = phoneDigits(phone);
  const words = [name, ...name.split(' '), username, email.split('@')[0] ?? ''].map(plainOf);
  return [...words, digits, digits.slice(2), day + month + year, day + month + year.slice(2)];
}

/** Refuses a password that is among the first that somebody else would try. */
export function requireHardToGuess(password: string, person: Person = {}) {
  const plain = plainOf(password);
  const word = plain.replace(/(?<=\D)\d{1,4}$/, '');
  const isKnown = [plain, word].some((one) => one && (COMMON.has(one) || knownOf(person).includes(one)));
  const isRow = plain.length > 2 && [plain, [...plain].reverse().join('')].some((one) => ROWS.some((row) => row.includes(one)));
  if (isKnown || isRow || /^(.{1,3})\1+$/.test(password))
    throw new Refusal(400, `Esta senha é fácil de adivinhar. Junte três palavras suas: “${EXAMPLE}” é só um exemplo.`, { campo: 'senha' });
}
