import { and, eq, getTableColumns } from 'drizzle-orm';
import type { VovovoPerfil } from '../../client/vovovo/records';
import { accounts } from '../accounts/schema';
import { db } from '../core/db';
import { datingProfiles, isVerified } from './schema';
import { isShownTo } from './visible';

/** Whether others get to see somebody's dating profile. */
export const isDating = (sub: string) =>
  !!db
    .select({ sub: accounts.id })
    .from(datingProfiles)
    .innerJoin(accounts, eq(accounts.id, datingProfiles.account_sub))
    .where(and(eq(accounts.id, sub), isShownTo(undefined)))
    .get();

export function profileOf(sub: string): VovovoPerfil | null {
  const { account_sub, shown_city, like_count, ...shown } = getTableColumns(datingProfiles);
  const profile = db
    .select({ ...shown, verified: isVerified })
    .from(datingProfiles)
    .where(eq(account_sub, sub))
    .get();
  return profile ? { ...profile, verified_at: profile.verified ? profile.verified_at : null } : null;
}
