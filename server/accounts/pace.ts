import { MINUTE_MS } from '../../common/time';
import { memberLimiter } from '../core/limits';
import type { Account } from './schema';

/**
 * More than somebody decides who looks at each case, and no more than colleagues can undo before it counts for good. One who leaves
 * in anger has a minute, a script, and nobody who watches.
 */
const pace = memberLimiter(100, 10 * MINUTE_MS, {
  refusal: 'Foram muitas decisões seguidas. Espere uns minutos, ou peça a outra pessoa da equipe para continuar.',
  together: false,
});

/**
 * Called before one of the staff does something to somebody that can't be undone, or only one by one. Each such thing counts by
 * itself; a link that opens an account, for five.
 */
export const requirePace = (me: Account, what: 'suspend' | 'archive' | 'remove' | 'reset-link' | 'settle' | 'write') =>
  pace.require(me, { about: what, amount: what === 'reset-link' ? 5 : 1 });
