import { createHmac, timingSafeEqual } from 'node:crypto';
import { MINUTE_MS } from '../../../common/time';

/** The holder's page asks for a new code every minute, so the one on screen is always of this window or the one before. */
const WINDOW_MS = 2 * MINUTE_MS;

interface SignedTicket {
  code: string;
  secret: string;
}

const windowAt = (time: number) => Math.floor(time / WINDOW_MS);

const sign = ({ code, secret }: SignedTicket, window: number) =>
  createHmac('sha256', secret).update(`${code}:${window}`).digest('base64url');

/** The part of a rotating code that changes: the number of the time window, and its signature. */
export function tokenAt(time: number, ticket: SignedTicket) {
  const w = windowAt(time);
  return { w, sig: sign(ticket, w) };
}

/** Whether a rotating code was on the holder's page at `time`, give or take one window. */
export function wasShownAt(ticket: SignedTicket, { w, sig }: { w: number; sig: string }, time: number) {
  const expected = Buffer.from(sign(ticket, w));
  const sent = Buffer.from(sig);
  return Math.abs(windowAt(time) - w) <= 1 && sent.length === expected.length && timingSafeEqual(sent, expected);
}
