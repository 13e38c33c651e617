import { isIPv6 } from 'node:net';
import { getConnInfo } from '@hono/node-server/conninfo';
import type { Context, MiddlewareHandler } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { matchedRoutes } from 'hono/route';
import { DAY_MS } from '../../common/time';
import { accessOf, requireUser, signedInUser } from '../accounts/access';
import type { Account } from '../accounts/schema';
import { DAILY_BYTES, reserveRoom } from '../media/room';
import { Refusal } from './errors';
import { isSafeMethod } from './origin';
import { settings } from './settings';

declare module 'hono' {
  interface ContextVariableMap {
    uploadCleanups?: (() => Promise<void>)[];
  }
}

const TOO_MUCH = 'Foi muita coisa em pouco tempo. Espere um pouco e tente de novo.';

/** Parsing JSON holds up everybody else; the longest that a page sends is a call's description of some 10 KB. */
const MAX_BODY_BYTES = 256 * 1024;

/** Longer than any that a page makes. What follows the "?" is split, compared and searched for. */
const MAX_ADDRESS_LENGTH = 4096;

export const limitAddress: MiddlewareHandler = (c, next) => {
  if (c.req.url.length > MAX_ADDRESS_LENGTH) throw new Refusal(414, 'Este endereço é longo demais.');
  return next();
};

/** Refuses a larger request. */
export function limitTo(maxSize: number, refusal: string): MiddlewareHandler {
  const refuse = () => {
    throw new Refusal(413, refusal);
  };
  const countChunks = bodyLimit({ maxSize, onError: refuse });
  return (c, next) => {
    if (c.req.header('transfer-encoding')) return countChunks(c, next);
    // `bodyLimit` would open the body as a stream; where a route then leaves it unread, that costs the client its connection.
    return Number(c.req.header('content-length')) > maxSize ? refuse() : next();
  };
}
const TOO_LONG = 'Este texto é longo demais. Encurte e envie de novo.';
const limitText = limitTo(MAX_BODY_BYTES, TOO_LONG);

/** What strangers can send without an account: an order of a hundred dishes has 3 KB, the longest message 8. */
const limitOpenText = limitTo(16 * 1024, TOO_LONG);

/** Makes a route that anybody may call take a small photo inside its JSON. */
export const acceptsInlinePhoto: MiddlewareHandler = (_, next) => next();

/** Whether anybody may call the route. Where only members may, a guest is asked to sign in and nothing is parsed. */
function isOpen(c: Context) {
  const handlers = matchedRoutes(c).map(({ handler }) => handler);
  return handlers.map(accessOf).find(Boolean) === 'anybody' && !handlers.includes(acceptsInlinePhoto);
}

/** Makes a route an upload route, on which a member's request may be large: `.post('/api/upload', member, acceptsFiles, …)`. */
export const acceptsFiles: MiddlewareHandler = async (c, next) => {
  const size = Number(c.req.header('content-length') ?? 0);
  if (c.req.header('transfer-encoding')) throw new Refusal(411, 'O arquivo veio sem o tamanho. Envie de novo.');
  if (size > settings.maxUploadBytes) throw new Refusal(413, 'Este arquivo é grande demais. Diminua ou corte antes de enviar.');
  const sender = requireUser(c);
  countArrived(sender, 0);
  const freeRoom = reserveRoom(sender, size);
  const cleanups: (() => Promise<void>)[] = [];
  c.set('uploadCleanups', cleanups);
  await next();
  await Promise.all(cleanups.map((cleanup) => cleanup().catch(console.error)));
  freeRoom();
};

export const isUpload = (c: Context) => matchedRoutes(c).some(({ handler }) => handler === acceptsFiles);

/** Runs when the upload's handler has ended, whether it answered or threw. */
export function afterUpload(c: Context, cleanup: () => Promise<void>) {
  const cleanups = c.get('uploadCleanups');
  if (!cleanups) throw new Error(`${c.req.path} takes files without acceptsFiles.`);
  cleanups.push(cleanup);
}

/** A body is read into memory. The route decides how large it may be, never the type that the sender claims. */
export const limitBodySize: MiddlewareHandler = (c, next) => {
  if (isSafeMethod(c) || isUpload(c)) return next();
  return (isOpen(c) ? limitOpenText : limitText)(c, next);
};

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

export const isNewcomer = ({ created_at }: Account) => created_at > Date.now() - settings.newcomerMs;

/**
 * The same as `rateLimiter` for all newcomers of one address together; `about` names whom or what it concerns. Others always pass,
 * and so does what reaches only another of them: the pupils of a class write to each other. `to` is that person.
 */
export function newcomerLimiter(max: number, windowMs: number) {
  const admit = rateLimiter(max, windowMs);
  return (account: Account, about = '', { to = '', amount = 1 } = {}) => {
    const address = isNewcomer(account) && newcomers.get(account.id);
    return !address || newcomers.get(to) === address || admit(`${address} ${about}`, amount);
  };
}

/** Enough for a school class that signs up together, while a hundred accounts of one person are worth three. */
const NEWCOMERS_TOGETHER = 3;
/** What their files may have in a day. */
const admitNewcomersBytes = newcomerLimiter(NEWCOMERS_TOGETHER * DAILY_BYTES, DAY_MS);

/** Counts what has arrived of an upload. Were it what the sender says will come, empty requests would use up the day of a whole address. */
export function countArrived(sender: Account, bytes: number) {
  if (!admitNewcomersBytes(sender, '', { amount: bytes }))
    throw new Refusal(429, 'Contas novas já enviaram muitos arquivos hoje por esta mesma internet. Tente por outra rede, ou amanhã.');
}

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
