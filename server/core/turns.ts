import type { HttpBindings } from '@hono/node-server';
import type { Context, MiddlewareHandler } from 'hono';
import { disconnected, Refusal } from './errors';
import { isUpload, personOf } from './limits';
import { isSafeMethod } from './origin';

/** More than any page has under way. */
const MAX_WAITING = 500;
/** Half of what somebody has used of the thread is forgotten after this time. */
const HALF_LIFE_MS = 1000;

/** The requests that wait, by the person who sent them. Nobody stands here without one. */
const waiting = new Map<string, (() => void)[]>();
/** The milliseconds for which each person has lately kept the thread to themselves. */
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
  await nextTurn(personOf(c));
  if (hasGivenUp(c)) throw disconnected();
  await next();
};

const hasGivenUp = (c: Context<{ Bindings: HttpBindings }>) => c.env.outgoing.destroyed;

function nextTurn(who: string) {
  const own = waiting.get(who) ?? [];
  if (own.length >= MAX_WAITING) throw new Refusal(429, 'Foi muita coisa de uma vez. Espere um pouco e tente de novo.');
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
    used.set(who, (used.get(who) ?? 0) + performance.now() - began);
    isAwake = false;
    if (waiting.size) scheduleTurn();
  });
}

function leastServed() {
  let [first, least] = ['', Number.POSITIVE_INFINITY];
  for (const who of waiting.keys()) {
    const own = used.get(who) ?? 0;
    if (own < least) [first, least] = [who, own];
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
