import { isIPv6 } from 'node:net';
import { getConnInfo } from '@hono/node-server/conninfo';
import type { Context, MiddlewareHandler } from 'hono';
import { signedInUser } from '../accounts/access';
import type { Account } from '../accounts/schema';
import { settings } from './settings';

/** The address that a request came from. Of X-Forwarded-For only the last entry is the proxy's; the sender may have written the others. */
export function clientAddress(c: Context) {
  const forwarded = settings.trustProxy && c.req.header('x-forwarded-for')?.split(',').at(-1)?.trim();
  return networkOf(forwarded || (getConnInfo(c).remote.address ?? ''));
}

/** One connection has 2^64 addresses of IPv6 to choose from, so those count by the half that they share. */
function networkOf(address: string) {
  if (!isIPv6(address) || address.includes('.')) return address; // "::ffff:192.0.2.1" is an address of IPv4
  const [start = [], end = []] = address.split('::').map((part) => part.split(':').filter(Boolean));
  const zeros = Array(8 - start.length - end.length).fill('0');
  return [...start, ...zeros, ...end].slice(0, 4).join(':');
}

/** Who sends a request, for whatever is shared out among people: the account, or a guest's address. */
export const personOf = (c: Context) => signedInUser(c)?.id ?? clientAddress(c);

/** Accounts younger than a day, with the address that each came from last. */
const newcomers = new Map<string, string>();
const MAX_NEWCOMERS = 50_000;

/** Before anybody waits for a turn, and any limit counts what a member does. */
export const rememberNewcomer: MiddlewareHandler = (c, next) => {
  const account = signedInUser(c);
  if (account && isNewcomer(account)) {
    if (newcomers.size > MAX_NEWCOMERS) newcomers.clear(); // each one is back with the next request
    newcomers.set(account.id, clientAddress(c));
  } else if (account) newcomers.delete(account.id);
  return next();
};

/** Where a person stands in a queue. The newcomers of one address stand in one place, or a hundred new accounts would take a hundred. */
export function placeOf(person: string) {
  const address = newcomers.get(person);
  return address === undefined ? person : `newcomers at ${address}`;
}

/** Where a newcomer was last; nothing for everybody else. */
export const addressOfNewcomer = (person: string) => newcomers.get(person);

export const isNewcomer = ({ created_at }: Account) => created_at > Date.now() - settings.newcomerMs;
