import { and, eq, inArray, not, sql } from 'drizzle-orm';
import { getAccount, updateAccount } from '../../accounts/accounts';
import type { Account } from '../../accounts/schema';
import { countRowsWhere, db } from '../../core/db';
import { Refusal } from '../../core/errors';
import { deletePicture } from '../../media/pictures';
import { media } from '../../media/schema';
import { countsAsUse } from '../../media/unused';
import { NETWORK, notify } from '../../notices/notices';
import { words } from '../../notices/words';
import { isBusiness, newFaces, registrations } from './schema';

export const CHANGED_MEANWHILE = 'Este cadastro mudou enquanto a fila estava aberta. Confira antes de decidir.';

type Face = Pick<Account, 'name' | 'picture'>;

/** Whether the central knows somebody as a driver or courier, and others get into their car. */
const isReleased = (sub: string) =>
  countRowsWhere(
    registrations,
    and(eq(registrations.account_sub, sub), inArray(registrations.status, ['ativo', 'suspenso']), not(isBusiness)),
  ) > 0;

/**
 * What an account is called and shows from now on. Whoever drives or delivers goes on under the name and photo that were checked, until
 * the central has seen the new ones: else a friend would drive with the account, its "Verificado" and its stars.
 */
export function admitFace({ id, name, picture }: Account, sent: Partial<Face>): Face & { isHeld: boolean } {
  const checked = { name, picture };
  if (!Object.keys(sent).length) return { ...checked, isHeld: false };
  const isFree = !isReleased(id);
  const wanted = { ...checked, ...(!isFree && waitingFace(id)), ...sent };
  db.delete(newFaces).where(eq(newFaces.account_sub, id)).run();
  if (isFree || (wanted.name === name && wanted.picture === picture)) return { ...wanted, isHeld: false }; // a typo is taken back
  db.insert(newFaces)
    .values({ account_sub: id, ...wanted })
    .run();
  return { ...checked, isHeld: true };
}

/** The new face that somebody waits for the central to see. */
export const waitingFace = (sub: string): Face | undefined =>
  db.select({ name: newFaces.name, picture: newFaces.picture }).from(newFaces).where(eq(newFaces.account_sub, sub)).get();

/** By what the central's decision names the face that it has looked at: another one may have been sent meanwhile. */
export const faceMark = ({ name, picture }: Face) => `${name} ${picture ?? '-'}`;

/** The central has compared the two. */
export function decideFace(sub: string, isSamePerson: boolean, seen: string) {
  const [wanted] = db.delete(newFaces).where(eq(newFaces.account_sub, sub)).returning().all();
  const before = getAccount(sub);
  if (!wanted || !before || faceMark(wanted) !== seen) throw new Refusal(409, CHANGED_MEANWHILE);
  if (!isSamePerson) return notify(sub, 'account', NETWORK, { text: words`A central não aceitou seu nome ou sua foto nova. Fale com ela` });
  updateAccount(sub, { name: wanted.name, picture: wanted.picture });
  if (wanted.picture !== before.picture) deletePicture(sub, before.picture);
  notify(sub, 'account', NETWORK, { text: words`A central conferiu seu nome e sua foto, e eles já aparecem` });
}

countsAsUse(sql`exists (
  select 1 from ${newFaces} where ${newFaces.account_sub} = ${media.owner_sub} and '/media/' || replace(${media.key}, '/', '%2F') = ${newFaces.picture})`);
