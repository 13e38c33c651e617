import { and, eq, gt, sum } from 'drizzle-orm';
import { DAY_MS } from '../../common/time';
import { hasPaidBadge } from '../accounts/badges';
import type { Account } from '../accounts/schema';
import { db } from '../core/db';
import { requireRoomFor } from '../core/disk';
import { Refusal } from '../core/errors';
import { memberLimiter, PEOPLE_AT_AN_ADDRESS } from '../requests/limits';
import { media } from './schema';

/** More than anybody films in a day; five times as much with the paid badge, like posts and clips. */
const DAILY_BYTES = 2 * 1024 ** 3;
const BADGE_FACTOR = 5;
const TOO_MANY_FILES = 'Você já enviou muitos arquivos hoje. Amanhã dá para continuar.';

/** Bytes that are on their way, by account. */
const arriving = new Map<string, number>();

/** Admits an upload, or refuses it where the disk or the sender's day has no room left. Returns what ends the reservation. */
export function reserveRoom(sender: Account, bytes: number) {
  requireRoomFor(bytes); // what others say they will send takes none: a stranger could say so a thousand times, and send nothing
  const own = (arriving.get(sender.id) ?? 0) + bytes;
  if (sentToday(sender.id) + own > DAILY_BYTES * (hasPaidBadge(sender) ? BADGE_FACTOR : 1)) {
    throw new Refusal(429, TOO_MANY_FILES);
  }
  arriving.set(sender.id, own);
  return () => {
    const left = (arriving.get(sender.id) ?? 0) - bytes;
    if (left > 0) arriving.set(sender.id, left);
    else arriving.delete(sender.id);
  };
}

function sentToday(sub: string) {
  const today = and(eq(media.owner_sub, sub), gt(media.created_at, Date.now() - DAY_MS));
  const sent = db
    .select({ bytes: sum(media.size) })
    .from(media)
    .where(today)
    .get();
  return Number(sent?.bytes ?? 0);
}

/** Of what the newcomers of one address send in a day, each of them may have a clip as phones film them. */
const CLIP_BYTES = 100 * 1024 ** 2;
const arrivedBytes = memberLimiter(BADGE_FACTOR * DAILY_BYTES, DAY_MS, {
  together: PEOPLE_AT_AN_ADDRESS * CLIP_BYTES,
  refusal: TOO_MANY_FILES,
});

/** Counts what has arrived of an upload. Were it what the sender says will come, empty requests would use up the day of a whole address. */
export function countArrived(sender: Account, bytes: number) {
  arrivedBytes.require(sender, { amount: bytes });
}
