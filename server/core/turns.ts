import type { HttpBindings } from '@hono/node-server';
import type { Context, MiddlewareHandler } from 'hono';
import { disconnected, Refusal } from './errors';
import { isUpload, personOf, placeOf } from './limits';
import { isSafeMethod } from './origin';

/** More than any page has under way. */
const MAX_WAITING = 500;
const TOO_MUCH_AT_ONCE = 'Foi muita coisa de uma vez. Espere um pouco e tente de novo.';
/** Half of what somebody has used of the thread is forgotten after this time. */
const HALF_LIFE_MS = 1000;

/** The requests that wait, by the person who sent them. Nobody stands here without one. */
const waiting = new Map<string, (() => void)[]>();
/** The milliseconds for which each person, and each place that several share, has lately kept the thread to themselves. */
const used = new Map<string, number>();
let halvedAt = 0;
let isAwake = false;

/**
 * All requests share one thread, and Node begins every one that has arrived before it looks for new ones. Here one begins in
 * each turn of the event loop, and it is that of the person who has used the least of the thread lately: whoever sends a
 * hundred expensive ones waits for them alone. A request that waits for something later on, such as a poll, holds up nobody.
 */
export const takeTurns: MiddlewareHandler = async (c, next) => {
  if (!isSafeMethod(c) && !isUpload(c)) await c.req.text(); // so that the turn holds all of the work
  const who = personOf(c);
  if ((waiting.get(who)?.length ?? 0) >= MAX_WAITING) throw new Refusal(429, TOO_MUCH_AT_ONCE);
  await takeTurn(c, who);
  await next();
};

/** For a request that has waited for something: one event can wake thousands of them at once. */
export async function takeTurn(c: Context, who = personOf(c)) {
  await nextTurn(who);
  if (hasGivenUp(c)) throw disconnected();
}

const hasGivenUp = (c: Context<{ Bindings: HttpBindings }>) => c.env.outgoing.destroyed;

function nextTurn(who: string) {
  const own = waiting.get(who) ?? [];
  waiting.set(who, own);
  if (!isAwake) scheduleTurn();
  return new Promise<void>((begin) => own.push(begin));
}

/** The second callback runs once the request that the first one has begun is answered, or waits for something. */
function scheduleTurn() {
  isAwake = true;
  let who: string;
  let began: number;
  setImmediate(() => {
    began = performance.now();
    forget(began);
    who = leastServed();
    const own = waiting.get(who) ?? [];
    own.shift()?.();
    if (!own.length) waiting.delete(who);
  });
  setImmediate(() => {
    const ms = performance.now() - began;
    for (const one of new Set([who, placeOf(who)])) used.set(one, (used.get(one) ?? 0) + ms);
    isAwake = false;
    if (waiting.size) scheduleTurn();
  });
}

/** Of those who share a place, too, it is the one who has used the least. */
function leastServed() {
  let [first, least, leastOfPlace] = ['', Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (const who of waiting.keys()) {
    const own = used.get(who) ?? 0;
    const ofPlace = used.get(placeOf(who)) ?? 0;
    if (ofPlace < leastOfPlace || (ofPlace === leastOfPlace && own < least)) [first, least, leastOfPlace] = [who, own, ofPlace];
  }
  return first;
}

function forget(now: number) {
  const halvings = Math.floor((now - halvedAt) / HALF_LIFE_MS);
  if (halvings < 1) return;
  halvedAt = now;
  for (const [who, ms] of used) {
    const left = ms / 2 ** halvings;
    if (left < 0.1) used.delete(who);
    else used.set(who, left);
  }
}
