import { eq, or } from 'drizzle-orm';
import { createAccount, findAccount, getOfficialAccount, updateAccount } from '../../accounts/accounts';
import { cities } from '../../accounts/cities';
import { requireHardToGuess } from '../../accounts/guessable';
import { checkPassword, hashPassword } from '../../accounts/passwords';
import { newHandle } from '../../accounts/personal';
import { blocks, staffMembers } from '../../accounts/schema';
import { hasAdministrator } from '../../accounts/staff';
import { db } from '../../core/db';
import { Refusal } from '../../core/errors';
import { settings } from '../../core/settings';
import { transaction } from '../../core/write';
import { staffPassword } from './members';

/** Its notices and messages come under this name. */
const NAME = 'Voralê';

/** A town without staff gets its first administrator from the settings. It starts without one if they cannot be used, and says why. */
export async function createFirstAdministrator() {
  try {
    await createFromSettings();
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    console.error(`ADMIN_LOGIN: ${error.message}`);
  }
}

async function createFromSettings() {
  const { adminLogin, adminPassword } = settings;
  const [city] = cities;
  if (!adminLogin || !adminPassword || !city || hasAdministrator()) return;
  const owner = findAccount(adminLogin);
  // A stranger may have taken the name: only who knows the password is meant.
  if (owner && !(await checkPassword(adminPassword, owner.password)))
    throw new Refusal(409, `"${adminLogin}" já é de outra conta, com outra senha. Escolha outro nome.`);
  const { error } = staffPassword.safeParse(adminPassword);
  if (error) throw new Refusal(400, error.issues[0]?.message ?? '');
  requireHardToGuess(adminPassword, { username: adminLogin });
  const password = await hashPassword(adminPassword);
  transaction(() => {
    const { id } =
      owner ?? createAccount({ name: NAME, username: newHandle(adminLogin, NAME), city: city.slug, state: city.slug.slice(-2), password });
    const administrator = { role: 'administrador', active: true } as const;
    // Members who need help write to the official account, and the ride service's central speaks as it.
    if (!getOfficialAccount()) {
      updateAccount(id, { official: true });
      db.delete(blocks)
        .where(or(eq(blocks.blocker_sub, id), eq(blocks.blocked_sub, id)))
        .run(); // of a member until now
    }
    db.insert(staffMembers)
      .values({ account_sub: id, ...administrator })
      .onConflictDoUpdate({ target: staffMembers.account_sub, set: administrator })
      .run();
  });
}
