import { and, count, eq, gt, gte, max, type SQLWrapper, sql } from 'drizzle-orm';
import type { TraziConfianca } from '../../../client/trazi/records';
import { DAY_MS } from '../../../common/time';
import { db } from '../../core/db';
import type { RideSide } from './moves';
import { rides, trustPoints } from './schema';

export const REMEMBERED_MS = 90 * DAY_MS;
/**
 * Who did not appear more often neither rides nor drives for some days after the last time; so many rides to their end allow one more, or
 * the rain would bar whoever drives all day. Cancelling says it in time, and is free.
 */
const MAX_ABSENCES = 2;
const RIDES_FOR_ABSENCE = 20;
const BARRED_MS = 7 * DAY_MS;

/** Cancellations had one point, and some are still remembered. */
const ABSENCE = 2;

/** Somebody has waited for them in vain. */
export function noteAbsence(account_sub: string | null, role: RideSide) {
  if (account_sub) db.insert(trustPoints).values({ account_sub, role, points: ABSENCE, reason: 'Não apareceu no embarque' }).run();
}

const isOf = (sub: string, role: RideSide) => and(eq(trustPoints.account_sub, sub), eq(trustPoints.role, role));

const ridesOf = (account: SQLWrapper | string, role: RideSide) => sql<number>`(
  select count(*) from ${rides} r where r.status = 'concluida' and r.ended_at > ${Date.now() - REMEMBERED_MS}
    and ${sql.raw(role === 'motorista' ? 'r.driver_sub' : 'r.client_sub')} = ${account})`;

export function trustOf(sub: string, role: RideSide): TraziConfianca {
  const isRemembered = and(gte(trustPoints.points, ABSENCE), gt(trustPoints.created_at, Date.now() - REMEMBERED_MS));
  const { pontos, latest, driven } = db
    .select({ pontos: count(), latest: max(trustPoints.created_at), driven: ridesOf(sub, role) })
    .from(trustPoints)
    .where(and(isOf(sub, role), isRemembered))
    .get() ?? { pontos: 0, latest: 0, driven: 0 };
  const until = (latest ?? 0) + BARRED_MS;
  const allowed = MAX_ABSENCES + driven / RIDES_FOR_ABSENCE;
  const bloqueado = pontos > allowed && until > Date.now();
  return {
    bloqueado,
    ...(bloqueado && { bloqueadoAte: until, motivoBloqueio: `${pontos} faltas no embarque nos últimos 90 dias` }),
    nivel: pontos + 1 > allowed ? 'atencao' : 'ok',
    pontos,
  };
}

/** Everybody who may not ride or drive for some days. */
export const listBarred = () =>
  db
    .selectDistinct({ sub: trustPoints.account_sub, role: trustPoints.role })
    .from(trustPoints)
    .where(gt(trustPoints.created_at, Date.now() - BARRED_MS))
    .all()
    .map((one) => ({ ...one, ...trustOf(one.sub, one.role) }))
    .filter(({ bloqueado }) => bloqueado);

/** Takes back what is remembered of somebody; gives whether there was anything. */
export const forgive = (sub: string, role: RideSide) => db.delete(trustPoints).where(isOf(sub, role)).returning().all().length > 0;

/** `bloqueado` as a condition for queries: leaves out whoever may not ride or drive for some days. */
export const notBarred = (column: SQLWrapper, role: RideSide) => {
  const now = Date.now();
  return sql`(
    select iif(max(t.created_at) > ${now - BARRED_MS} and count(*) > ${MAX_ABSENCES},
      count(*) > ${MAX_ABSENCES} + ${ridesOf(column, role)} / ${RIDES_FOR_ABSENCE}, 0)
    from ${trustPoints} t where t.account_sub = ${column} and t.role = ${role} and t.points >= ${ABSENCE} and t.created_at > ${now - REMEMBERED_MS}
  ) is not 1`;
};
