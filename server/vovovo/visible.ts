import { and, type SQLWrapper, sql } from 'drizzle-orm';
import { isListedFor } from '../accounts/blocks';
import { type Account, accounts } from '../accounts/schema';
import { db } from '../core/db';
import { Refusal } from '../core/errors';
import { datingProfiles, lastAdultBirthdate } from './schema';

/** Whether somebody's own account says that they are under 18. */
const isMinor = (birthdate: SQLWrapper | string) => sql`${birthdate} > ${sql.raw(lastAdultBirthdate)}`;

export function refuseMinor({ birthdate }: Account) {
  if (db.get(sql`select 1 where ${isMinor(birthdate)}`))
    throw new Refusal(403, 'O Vovovo é só para maiores de 18, e a data de nascimento da sua conta diz outra idade.');
}

/** Whether an account is no child's, as far as it says. */
export const isGrownUp = (id: SQLWrapper | string) =>
  sql`not exists (select 1 from ${accounts} as v where v.id = ${id} and ${isMinor(sql`v.birthdate`)})`;

/**
 * The condition of everything that shows people of the dating section, on a query with `datingProfiles` and `accounts`: they
 * are switched on, which no child is, there is no block between them and the viewer, and the viewer is no child.
 */
export const isShownTo = (viewerId: string | undefined) =>
  and(
    sql`${datingProfiles.enabled}`, // not as a parameter: the indexes hold only who is switched on
    isListedFor(viewerId, accounts.id),
    viewerId ? isGrownUp(viewerId) : undefined,
  );
