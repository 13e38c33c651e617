import { and, eq, gt, sum } from 'drizzle-orm';
import { DAY_MS } from '../../common/time';
import { hasPaidBadge } from '../accounts/badges';
import type { Account } from '../accounts/schema';
import { db } from '../core/db';
import { hasRoomFor } from '../core/disk';
import { Refusal } from '../core/errors';
import { media } from './schema';

/** More than anybody films in a day; five times as much with the paid badge, like posts and clips. */
const DAILY_BYTES = 2 * 1024 ** 3;
const BADGE_FACTOR = 5;

/** Bytes that are on their way, by account. */
const arriving = new Map<string, number>();

/** Admits an upload, or refuses it where the disk or the sender's day has no room left. Returns what ends the reservation. */
export function reserveRoom(sender: Account, bytes: number) {
  if (!hasRoomFor([...arriving.values()].reduce((total, one) => total + one, bytes))) {
    console.error('Há menos de 1 GB livre no disco: a Voralê não recebe arquivos até haver mais.');
    throw new Refusal(507, 'A Voralê está sem espaço para arquivos agora. Tente de novo mais tarde.');
  }
  const own = (arriving.get(sender.id) ?? 0) + bytes;
  if (sentToday(sender.id) + own > DAILY_BYTES * (hasPaidBadge(sender) ? BADGE_FACTOR : 1)) {
    throw new Refusal(429, 'Você já enviou muitos arquivos hoje. Amanhã dá para continuar.');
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
