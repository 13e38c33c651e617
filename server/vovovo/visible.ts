import { and, eq, lte, type SQLWrapper, sql } from 'drizzle-orm';
import { notBlocked } from '../accounts/blocks';
import { type Account, accounts } from '../accounts/schema';
import { Refusal } from '../core/errors';
import { datingProfiles } from './schema';

/** The latest date of birth of somebody who is 18 now. */
function latestAdultBirthdate() {
  const date = new Date();
  date.setFullYear(date.getFullYear() - 18);
  return date.toISOString().slice(0, 10);
}

/** Whether somebody's own account says that they are under 18. */
export const isMinor = ({ birthdate }: Account) => birthdate > latestAdultBirthdate();

/**
 * The condition of everything that shows people of the dating section, on a query with `datingProfiles` and `accounts`: they
 * are switched on and of age, and there is no block between them and the viewer.
 */
export const isShownTo = (viewerId: string | SQLWrapper | undefined) =>
  and(
    sql`${datingProfiles.enabled}`, // not as a parameter: the indexes hold only who is switched on
    eq(accounts.blocked, false),
    lte(accounts.birthdate, latestAdultBirthdate()),
    notBlocked(viewerId, accounts.id),
  );

export function refuseMinor(viewer: Account) {
  if (isMinor(viewer)) throw new Refusal(403, 'O Vovovo é só para maiores de 18, e a data de nascimento da sua conta diz outra idade.');
}
