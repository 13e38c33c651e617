import { eq } from 'drizzle-orm';
import { db } from '../core/db';
import { Refusal } from '../core/errors';
import { readJournal, record } from '../core/journal';
import { settings } from '../core/settings';
import { afterCommit } from '../core/write';
import { getAccount, updateAccount } from './accounts';
import { settleReturning } from './leaving';
import { requirePace } from './pace';
import { type Account, suspensions } from './schema';
import { closeSessionsOf } from './sessions';
import { endAccessThrough } from './set-password';
import { requireRankOver, worksHere } from './staff';

/** Refuses to take the network's own account from people, whoever asks: they reach the staff by it, and it answers them. */
export function requireUnofficial(sub: string) {
  if (getAccount(sub)?.official) throw new Refusal(409, 'Esta é a conta oficial da Voralê: sem ela, ninguém fala com a rede.');
}

/**
 * Suspends an account: signed out everywhere, it cannot sign in again, and nobody sees what it made. What cannot be taken back,
 * such as the end of an order, waits for some minutes (`onLeaving`).
 */
export function suspendAccount(me: Account, sub: string, reason: string) {
  requireUnofficial(sub);
  requireRankOver(me, sub);
  requirePace(me, 'suspend');
  suspend(sub, reason);
  if (worksHere(sub)) endAccessThrough(sub, me.id);
  afterCommit(() => record('suspended', sub, me.id));
}

function suspend(sub: string, reason: string) {
  const wasSuspended = getAccount(sub)?.blocked;
  // Of two colleagues the first one's reason stays: it names the report.
  updateAccount(sub, { blocked: true, ...(!wasSuspended && { blocked_reason: reason }) });
  closeSessionsOf(sub);
  const settles_at = Date.now() + settings.suspensionGraceMs;
  if (!wasSuspended)
    db.insert(suspensions)
      .values({ account_sub: sub, settles_at })
      .onConflictDoUpdate({ target: suspensions.account_sub, set: { settles_at } })
      .run();
}

/** Lets somebody back in: what they had under way with others goes on, unless somebody could not wait (`onLeaving`). */
export function endSuspension(me: Account, sub: string) {
  requireRankOver(me, sub);
  requirePace(me, 'readmit');
  db.delete(suspensions).where(eq(suspensions.account_sub, sub)).run();
  const since = getAccount(sub)?.blocked_at ?? Date.now();
  settleReturning(updateAccount(sub, { blocked: false, blocked_reason: '' }), Date.now() - since);
  afterCommit(() => record('readmitted', sub, me.id));
}

/** A job: a backup that was put back lets nobody in who was suspended after it. */
export function renewSuspensions() {
  const latest = new Map(readJournal('suspended', 'readmitted').map(({ event, about }) => [about, event]));
  for (const [sub, event] of latest)
    if (event === 'suspended' && getAccount(sub)?.blocked === false) suspend(sub, 'Suspensa antes de uma cópia de segurança voltar');
}
