import { Refusal } from '../core/errors';
import { getAccount, updateAccount } from './accounts';
import type { Account } from './schema';
import { closeSessionsOf } from './sessions';
import { requireRankOver } from './staff';

/** Refuses to take the network's own account from people, whoever asks: they reach the staff by it, and it answers them. */
export function requireUnofficial(sub: string) {
  if (getAccount(sub)?.official) throw new Refusal(409, 'Esta é a conta oficial da Voralê: sem ela, ninguém fala com a rede.');
}

/** Suspends an account: signed out everywhere, it cannot sign in again, and nobody sees what it made. */
export function suspendAccount(me: Account, sub: string, reason: string) {
  requireUnofficial(sub);
  requireRankOver(me, sub);
  updateAccount(sub, { blocked: true, blocked_reason: reason });
  closeSessionsOf(sub);
}
