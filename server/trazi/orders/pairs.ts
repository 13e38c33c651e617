import { and, eq, or, sql } from 'drizzle-orm';
import { db } from '../../core/db';
import { partnerStores } from '../stores/schema';
import { deliveries, isOpen } from './schema';

/** Whether two people stand on two sides of an order that is under way. */
export const shareDelivery = (one: string, other: string) => hasOrderWith(one, other) || hasOrderWith(other, one);

/** As a customer with a courier or a store, or as a courier with a store. The "+" has SQLite start from `sub`, who has fewer orders. */
function hasOrderWith(sub: string, other: string) {
  const { id, client_sub, courier_sub, store_id } = deliveries;
  const store = db.select({ id: partnerStores.id }).from(partnerStores).where(eq(partnerStores.owner_sub, other)).get();
  const inStore = store && sql`+${store_id} = ${store.id}`;
  const ordered = and(eq(client_sub, sub), or(sql`+${courier_sub} = ${other}`, inStore));
  const delivers = inStore && and(eq(courier_sub, sub), inStore);
  return !!db
    .select({ id })
    .from(deliveries)
    .where(and(isOpen, or(ordered, delivers)))
    .get();
}
