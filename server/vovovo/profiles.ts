import { and, eq } from 'drizzle-orm';
import type { VovovoPerfil } from '../../client/vovovo/records';
import { db } from '../core/db';
import { datingProfiles } from './schema';

/** Whether others get to see somebody's dating profile. */
export const isDating = (sub: string) =>
  !!db
    .select()
    .from(datingProfiles)
    .where(and(eq(datingProfiles.account_sub, sub), eq(datingProfiles.enabled, true)))
    .get();

export function profileOf(sub: string): VovovoPerfil | null {
  const row = db.select().from(datingProfiles).where(eq(datingProfiles.account_sub, sub)).get();
  if (!row) return null;
  const { account_sub, ...profile } = row;
  return profile;
}
