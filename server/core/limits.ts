import type { MiddlewareHandler } from 'hono';
import { signedInUser } from '../accounts/access';
import type { Account } from '../accounts/schema';
import { addressOfNewcomer, clientAddress, isNewcomer } from './caller';
import { Refusal } from './errors';

const TOO_MUCH = 'Foi muita coisa em pouco tempo. Espere um pouco e tente de novo.';

/** Gives a function that counts one use, or more, under a key, and says whether it is among the first `max` of the running window. */
export function rateLimiter(max: number, windowMs: number) {
  const uses = new Map<string, number>();
  let windowStart = 0;
  return (key: string, amount = 1) => {
    const now = performance.now(); // a clock that is set back would prolong the window
    if (now - windowStart > windowMs) {
      uses.clear();
      windowStart = now;
    }
    const count = (uses.get(key) ?? 0) + amount;
    uses.set(key, count);
    return count <= max;
  };
}

/**
 * The same as `rateLimiter` for all newcomers of one address together; `about` names whom or what it concerns. Others always pass,
 * and so does what reaches only another of them: the pupils of a class write to each other. `to` is that person.
 */
export function newcomerLimiter(max: number, windowMs: number) {
  const admit = rateLimiter(max, windowMs);
  return (account: Account, about = '', { to = '', amount = 1 } = {}) => {
    const address = isNewcomer(account) && addressOfNewcomer(account.id);
    return !address || addressOfNewcomer(to) === address || admit(`${address} ${about}`, amount);
  };
}

/** Enough for a school class that signs up together, while a hundred accounts of one person are worth three. */
export const NEWCOMERS_TOGETHER = 3;

/** The same as `rateLimiter` for what a member does. However many new accounts an address has, all of them share `together`. */
export function memberLimiter(max: number, windowMs: number, together = NEWCOMERS_TOGETHER * max) {
  const admitMember = rateLimiter(max, windowMs);
  const admitNewcomers = newcomerLimiter(together, windowMs);
  return (account: Account, about = '', to = '') => admitMember(`${account.id} ${about}`) && admitNewcomers(account, about, { to });
}

/**
 * A handler that lets each person through `max` times in a window, a member by account and a guest by address:
 * `.post('/api/posts/:id/comments', member, atMost(30, MINUTE_MS), …)`. A repetition that gets its first reply again does not count.
 */
export function atMost(max: number, windowMs: number, refusal = TOO_MUCH, together?: number): MiddlewareHandler {
  const admitMember = memberLimiter(max, windowMs, together);
  const admitGuest = rateLimiter(max, windowMs);
  return (c, next) => {
    const account = signedInUser(c);
    if (!(account ? admitMember(account) : admitGuest(clientAddress(c)))) throw new Refusal(429, refusal);
    return next();
  };
}

/**
 * The same for what counts once for each person, such as a like: new accounts share nothing. Many of them gain nothing by haste,
 * and a school class does it all at once.
 */
export const eachAtMost = (max: number, windowMs: number) => atMost(max, windowMs, TOO_MUCH, Number.POSITIVE_INFINITY);
