import { and, avg, count, eq, inArray } from 'drizzle-orm';
import type { PerfilTrabalho } from '../../../client/profile/screen/records';
import { db } from '../../core/db';
import { deliveries } from '../orders/schema';
import { registrations } from '../registrations/schema';
import { rides } from '../rides/schema';
import { drivers } from './schema';

/** What the profile of somebody who drives or delivers shows; undefined for everybody else. */
export function workProfileOf(sub: string): PerfilTrabalho | undefined {
  const released = db
    .select()
    .from(registrations)
    .where(
      and(eq(registrations.account_sub, sub), eq(registrations.status, 'ativo'), inArray(registrations.papel, ['motorista', 'entregador'])),
    )
    .all();
  const registration = released.find(({ papel }) => papel === 'motorista') ?? released[0];
  if (!registration) return undefined;
  const isDriver = registration.papel === 'motorista';
  const driver = isDriver ? db.select().from(drivers).where(eq(drivers.account_sub, sub)).get() : undefined;
  const record = isDriver
    ? db
        .select({ nota: avg(rides.rating).mapWith(Number), corridas: count() })
        .from(rides)
        .where(and(eq(rides.driver_sub, sub), eq(rides.status, 'concluida')))
        .get()
    : db
        .select({ nota: avg(deliveries.rating).mapWith(Number), corridas: count() })
        .from(deliveries)
        .where(and(eq(deliveries.courier_sub, sub), inArray(deliveries.status, ['entregue', 'confirmado'])))
        .get();
  return {
    cidade: registration.city,
    categoria: isDriver ? 'Motorista' : 'Entregador',
    veiculo: driver?.vehicle || undefined,
    fundador: !!driver?.founder_place,
    fundadorVaga: driver?.founder_place,
    verificado: driver?.verified ?? true,
    nota: record?.nota || 0,
    corridas: record?.corridas ?? 0,
  };
}
