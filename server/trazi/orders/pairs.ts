import { and, eq, or, sql } from 'drizzle-orm';
import { db } from '../../core/db';
import { partnerStores } from '../stores/schema';
import { deliveries, isOpen } from './schema';

/** Whether two people stand on two sides of an order that is under way. */
export function shareDelivery(one: string, other: string) {
  const { client_sub, courier_sub } = deliveries;
  const isOn = (sub: string) => or(eq(client_sub, sub), eq(courier_sub, sub), eq(partnerStores.owner_sub, sub));
  return !!db
    .select({ one: sql`1` })
    .from(deliveries)
    .innerJoin(partnerStores, eq(partnerStores.id, deliveries.store_id))
    .where(and(isOpen, isOn(one), isOn(other)))
    .get();
}
