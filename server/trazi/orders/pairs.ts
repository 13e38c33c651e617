import { and, eq, gt, or, sql } from 'drizzle-orm';
import { db } from '../../core/db';
import { partnerStores } from '../stores/schema';
import { deliveries, isOpen } from './schema';

/** Whether two people stand on two sides of an order that is under way, or has ended since then. */
export const shareDelivery = (one: string, other: string, endedSince = Number.MAX_SAFE_INTEGER) =>
  hasOrderWith(one, other, endedSince) || hasOrderWith(other, one, endedSince);

/** As a customer with a courier or a store, or as a courier with a store. The "+" has SQLite start from `sub`, who has fewer orders. */
function hasOrderWith(sub: string, other: string, endedSince: number) {
  const { id, client_sub, courier_sub, store_id } = deliveries;
  const store = db.select({ id: partnerStores.id }).from(partnerStores).where(eq(partnerStores.owner_sub, other)).get();
  const inStore = store && sql`+${store_id} = ${store.id}`;
  const ordered = and(eq(client_sub, sub), or(sql`+${courier_sub} = ${other}`, inStore));
  const delivers = inStore && and(eq(courier_sub, sub), inStore);
  return !!db
    .select({ id })
    .from(deliveries)
    .where(and(or(isOpen, gt(deliveries.ended_at, endedSince)), or(ordered, delivers)))
    .get();
}
