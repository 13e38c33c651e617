import { and, eq } from 'drizzle-orm';
import { db } from '../../core/db';
import { outsideChannels } from './schema';

/** The outside channels that a member's shop may choose as its own. */
export const activeDestinationsOf = (sub: string): { id: number; nome: string; username: string }[] =>
  db
    .select({ id: outsideChannels.id, nome: outsideChannels.name, username: outsideChannels.username })
    .from(outsideChannels)
    .where(and(eq(outsideChannels.account_sub, sub), eq(outsideChannels.active, true)))
    .orderBy(outsideChannels.id)
    .all();
