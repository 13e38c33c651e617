import { type Account, hasSeal } from '../accounts/accounts';
import { Refusal } from '../core/errors';

/** A busy phone stops its recording late, and what it filmed can only be filmed once. */
const LATE_S = 3;

/** Refuses a clip that is longer than its author may publish. A browser sees to this as well, but some phones' clips state no length. */
export function requireClipLength(duration: number | null, author: Account) {
  const limit = hasSeal(author) ? 180 : 60;
  if (duration && duration > limit + LATE_S) {
    throw new Refusal(413, `Este clipe tem ${Math.round(duration)} segundos, e o limite aqui é de ${limit}. Corte e envie de novo.`);
  }
}
