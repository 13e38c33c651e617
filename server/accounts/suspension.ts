import { Refusal } from '../core/errors';
import { getAccount, updateAccount } from './accounts';
import type { Account } from './schema';
import { closeSessionsOf } from './sessions';
import { requireRankOver } from './staff';

/** Refuses to take the network's own account from people, whoever asks: they reach the staff by it, and it answers them. */
export function requireUnofficial(sub: string) {
  if (getAccount(sub)?.official) throw new Refusal(409, 'Esta é a conta oficial da Voralê: sem ela, ninguém fala com a rede.');
}

type FollowUp = (sub: string) => unknown;

const followUps: FollowUp[] = [];

/** For those who wait for something from the suspended account. */
export const onSuspension = (followUp: FollowUp) => followUps.push(followUp);

/** Suspends an account: signed out everywhere, it cannot sign in again, and nobody sees what it made. */
export function suspendAccount(me: Account, sub: string, reason: string) {
  requireUnofficial(sub);
  requireRankOver(me, sub);
  const wasSuspended = getAccount(sub)?.blocked;
  updateAccount(sub, { blocked: true, blocked_reason: reason });
  closeSessionsOf(sub);
  if (!wasSuspended) for (const followUp of followUps) followUp(sub);
}
