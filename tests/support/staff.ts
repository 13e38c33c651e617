import type { StaffRole } from '../../server/accounts/staff';

/**
 * SQL that gives people a role and opens the panel on the devices where they are signed in, for a town without staff. `who` is
 * a condition on `accounts`. In the demo town `staff('moderador')` signs one in.
 */
export const hire = (who: string, role: StaffRole = 'administrador') => `
  INSERT INTO staff_members (account_sub, role, active, created_at) SELECT id, '${role}', 1, 0 FROM accounts WHERE ${who};
  UPDATE sessions SET staff_until = 9e15 WHERE account_sub IN (SELECT id FROM accounts WHERE ${who});`;
