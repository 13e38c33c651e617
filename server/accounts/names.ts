import { Refusal } from '../core/errors';
import type { Account } from './schema';
import { roleOf } from './staff';

/** The letters of "Voralê", each with what people take for it: of other alphabets, and digits and signs. */
const LETTERS = ['vνѵᴠυꮩꓦ🅥🆅🇻', 'oоοօᴏø0⭕ꓳ🅞🅾🇴', 'rгʀ®ꭱꓣ🅡🆁🇷', 'aаαɑᴀ4@ꭺꓮ🅐🅰🇦', 'lłіιӏıʟi1|!׀।ꮮꓡ🅛🅻🇱', 'eеєεᴇ℮3€ꭼꓰ🅔🅴🇪'].map(
  (alike) => `[${alike}]+`,
);
/** No list has all that looks like a letter: beside plain ones, up to two foreign letters or signs count as what is missing. */
const FOREIGN = '(?![\\p{ASCII}\\p{Extended_Pictographic}])[\\p{L}\\p{N}\\p{S}]';
const DISGUISED = LETTERS.flatMap((_, one) =>
  LETTERS.slice(0, one).map((_, other) =>
    LETTERS.map((letter, i) => (i === one || i === other ? `(?:${letter}|${FOREIGN})` : letter)).join(''),
  ),
);
const GAP = '[^\\p{L}\\p{N}]*';
/** Within a word, or its letters spaced out. */
const NETWORK_NAME = new RegExp(
  `${LETTERS.join('')}|(?=\\S{0,5}[a-z])(?:${DISGUISED.join('|')})|(?<![\\p{L}\\p{N}])${LETTERS.join(GAP)}(?![\\p{L}\\p{N}])`,
  'u',
);

const looksLikeNetwork = (name: string) =>
  NETWORK_NAME.test(
    name
      .normalize('NFKD')
      .replace(/[\p{M}\p{Default_Ignorable_Code_Point}]/gu, '')
      .toLowerCase(),
  );

/** Only who works here may carry a name like the network's, and who has it already keeps it until they choose another. */
export const mayBear = (name: string, me?: Account) =>
  name === me?.name || name === me?.username || !looksLikeNetwork(name) || !!me?.official || !!(me && roleOf(me.id));

/**
 * Refuses a name that people take for the network's: in a list, a conversation or a notice nothing would tell the two apart.
 * Whatever lets somebody choose a name that stands where a person's does calls it. `campo` is the field that a form marks.
 */
export function requireOwnName(name = '', me?: Account, campo = 'nome') {
  if (!mayBear(name, me)) throw new Refusal(409, 'O nome da Voralê é só da equipe dela. Escolha outro.', { campo });
}
