import { and, asc, eq, lt, lte } from 'drizzle-orm';
import { HOUR_MS } from '../../common/time';
import { db } from '../core/db';
import { settings } from '../core/settings';
import { transaction } from '../core/write';
import { type Words, words } from '../notices/words';
import { getAccount, updateAccount } from './accounts';
import { type Account, accounts, suspensions } from './schema';

/** Gone for good, or kept out by the staff. */
export type WayOut = 'deleted' | 'suspended';

/** What the other side reads of it, after "A conta de quem vendeu". */
export const absence: Record<WayOut, Words> = { deleted: words`não está mais na Voralê`, suspended: words`não está na Voralê agora` };

export type FollowUp = () => unknown;

type Settlement = (leaving: Account, way: WayOut) => unknown;

const settlements: Settlement[] = [];

/**
 * For what others have under way with somebody who goes: it ends, is handed on or goes on without them, and everybody concerned is
 * told by `notify`, for which the network speaks. `settle` runs when an account is deleted, while the account is still whole, and
 * ten minutes after a suspension, unless it was taken back. So a mistaken suspension leaves everything as it was. One that the staff
 * take back after days ends only what somebody waits for: the rest stands, and the others may end it. Rows that reference a deleted
 * account go by their foreign keys; a function that `settle` returns runs after that.
 */
export const onLeaving = (settle: Settlement) => settlements.push(settle);

type Return = (back: Account, awayMs: number) => unknown;

const returns: Return[] = [];

/** For what others were told meanwhile, and what has run on unseen, once the staff have let somebody back in. */
export const onReturning = (settle: Return) => returns.push(settle);

export const settleReturning = (...back: Parameters<Return>) => {
  for (const settle of returns) settle(...back);
};

/** The condition for whoever is suspended, and not by a mistake of some minutes. Their events stand: jobs tell in time who is expected there. */
export const isAway = () => and(accounts.blocked, lt(accounts.blocked_at, Date.now() - settings.suspensionGraceMs));

/** Ends what somebody has under way with others. The follow-ups are for when the account is gone. */
export function settleLeaving(leaving: Account, way: WayOut) {
  // From here on nobody hears from the account itself, whichever way it goes.
  const hidden = leaving.blocked ? leaving : updateAccount(leaving.id, { blocked: true });
  return settlements.map((settle) => settle(hidden, way)).filter((followUp): followUp is FollowUp => typeof followUp === 'function');
}

/** A job: a suspension has lasted longer than a mistake does. */
export function settleSuspensions() {
  const due = db.select().from(suspensions).where(lte(suspensions.settles_at, Date.now())).orderBy(asc(suspensions.settles_at)).get();
  if (!due) return;
  const isDue = eq(suspensions.account_sub, due.account_sub);
  try {
    transaction(() => {
      db.delete(suspensions).where(isDue).run();
      const account = getAccount(due.account_sub);
      if (account?.blocked) for (const followUp of settleLeaving(account, 'suspended')) followUp();
    });
  } catch (error) {
    console.error(error);
    // All other suspensions would wait behind this one.
    db.update(suspensions)
      .set({ settles_at: Date.now() + HOUR_MS })
      .where(isDue)
      .run();
  }
}
