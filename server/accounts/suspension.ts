import { updateAccount } from './accounts';
import type { Account } from './schema';
import { closeSessionsOf } from './sessions';
import { requireRankOver } from './staff';

/** Suspends an account: signed out everywhere, it cannot sign in again, and nobody sees what it made. */
export function suspendAccount(me: Account, sub: string, reason: string) {
  requireRankOver(me, sub);
  updateAccount(sub, { blocked: true, blocked_reason: reason });
  closeSessionsOf(sub);
}
