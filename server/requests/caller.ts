import { isIPv6 } from 'node:net';
import { getConnInfo } from '@hono/node-server/conninfo';
import type { Context, MiddlewareHandler } from 'hono';
import { signedInUser } from '../accounts/access';
import { settings } from '../core/settings';

/** The address that a request came from. Of X-Forwarded-For only the last entry is the proxy's; the sender may have written the others. */
export function clientAddress(c: Context) {
  const forwarded = c.req.header('x-forwarded-for')?.split(',').at(-1)?.trim();
  if (forwarded && settings.trustProxy) return networkOf(forwarded);
  if (forwarded) warnOfProxy();
  return networkOf(getConnInfo(c).remote.address ?? '');
}

let hasWarned = false;
function warnOfProxy() {
  if (!hasWarned)
    console.warn('As visitas vêm por outro servidor web e contam todas como um só endereço. Inicie a Voralê com TRUST_PROXY=1.');
  hasWarned = true;
}

/** Providers give a home 256 networks of IPv6 or more, each of 2^64 addresses, so those count by the 56 bits that they share. */
function networkOf(address: string) {
  if (!isIPv6(address) || address.includes('.')) return address; // "::ffff:192.0.2.1" is an address of IPv4
  const [start = [], end = []] = address.split('::').map((part) => part.split(':').filter(Boolean));
  const zeros = Array(8 - start.length - end.length).fill('0');
  const [first, second, third, fourth = ''] = [...start, ...zeros, ...end];
  return [first, second, third, fourth.padStart(4, '0').slice(0, 2)].join(':');
}

/** Who sends a request, for whatever is shared out among people: the account, or a guest's address. */
export const personOf = (c: Context) => signedInUser(c)?.id ?? clientAddress(c);

/** Accounts younger than a day, with the address that each came from last. */
const newcomers = new Map<string, string>();
const MAX_NEWCOMERS = 50_000;

/** Before anybody waits for a turn, and any limit counts what a member does. */
export const rememberNewcomer: MiddlewareHandler = (c, next) => {
  const account = signedInUser(c);
  if (account && account.created_at > Date.now() - settings.newcomerMs) {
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
