import { and, eq } from 'drizzle-orm';
import type { VovovoPerfil } from '../../client/vovovo/records';
import { accounts } from '../accounts/schema';
import { db } from '../core/db';
import { datingProfiles } from './schema';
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
  const row = db.select().from(datingProfiles).where(eq(datingProfiles.account_sub, sub)).get();
  if (!row) return null;
  const { account_sub, shown_city, like_count, ...profile } = row;
  return { ...profile, verified: profile.verified_at !== null };
}
