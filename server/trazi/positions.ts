import { and, eq, isNotNull, ne } from 'drizzle-orm';
import type { Context } from 'hono';
import { requireUser } from '../accounts/access';
import { sessions } from '../accounts/schema';
import { currentSessionId } from '../accounts/sessions';
import { db } from '../core/db';

// Drivers and couriers have the panel open on a phone in the car and on a tablet at home, and both say where they are. The device on
// which they last did something counts: else the tablet moves the car, and the passenger pays for the way.

/** How long that device may be silent before another one counts, while nobody waits for the driver. */
const MAX_SILENCE_MS = 30_000;

/** The other device of the account that says where it is, if one does. */
function otherDevice(c: Context) {
  const isOther = and(eq(sessions.account_sub, requireUser(c).id), ne(sessions.id, currentSessionId(c)), isNotNull(sessions.located_at));
  return db.select().from(sessions).where(isOther).get();
}

const markLocated = (c: Context) =>
  db
    .update(sessions)
    .set({ located_at: Date.now() })
    .where(eq(sessions.id, currentSessionId(c)))
    .run();

/** From now on the device that asks says where its owner is. True where another one did so far. */
export function followDevice(c: Context) {
  const other = otherDevice(c);
  if (other) db.update(sessions).set({ located_at: null }).where(eq(sessions.id, other.id)).run();
  markLocated(c);
  return !!other;
}

/** Whether the position that a device sends by itself counts. A phone behind a navigation app is silent, so on the way no other one stands in. */
export function isFollowed(c: Context, isOnTheWay: boolean) {
  const other = otherDevice(c);
  if (!other) markLocated(c);
  return !other || (!isOnTheWay && (other.located_at ?? 0) < Date.now() - MAX_SILENCE_MS);
}
