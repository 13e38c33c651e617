import { desc, eq, inArray } from 'drizzle-orm';
import type { TrPublicacao } from '../../../../client/profile/records';
import { db } from '../../../core/db';
import { type Crosspost, type CrosspostTarget, crossposts, crosspostTargets } from '../schema';

const MAX_SHOWN = 30;

/** What became of a cross-post as a whole. */
export function statusOf({ send_at }: Pick<Crosspost, 'send_at'>, targets: Pick<CrosspostTarget, 'status'>[]): TrPublicacao['status'] {
  const sent = targets.filter(({ status }) => status !== 'mantido');
  const has = (status: CrosspostTarget['status']) => sent.some((target) => target.status === status);
  if (has('pendente') && send_at > Date.now()) return 'agendada';
  if (has('pendente') || has('publicando')) return 'processando';
  if (has('publicado') && has('falha')) return 'parcial';
  if (has('incerto')) return 'incerto';
  return has('publicado') ? 'concluida' : 'falhou';
}

export const targetsOfCrosspost = (id: number) =>
  db.select().from(crosspostTargets).where(eq(crosspostTargets.crosspost_id, id)).orderBy(crosspostTargets.id).all();

/** A member's latest publications through the channel. */
export function historyOf(sub: string): TrPublicacao[] {
  const found = db.select().from(crossposts).where(eq(crossposts.account_sub, sub)).orderBy(desc(crossposts.id)).limit(MAX_SHOWN).all();
  const targets = db
    .select()
    .from(crosspostTargets)
    .where(
      inArray(
        crosspostTargets.crosspost_id,
        found.map(({ id }) => id),
      ),
    )
    .orderBy(crosspostTargets.id)
    .all();
  return found.map((crosspost) => {
    const own = targets.filter(({ crosspost_id }) => crosspost_id === crosspost.id);
    const status = statusOf(crosspost, own);
    return {
      id: crosspost.id,
      criadaEm: crosspost.created_at,
      saiEm: status === 'agendada' ? crosspost.send_at : undefined,
      status,
      texto: crosspost.body,
      alvos: own.map(({ name, status, error }) => ({ nome: name, status, erro: error })),
    };
  });
}
