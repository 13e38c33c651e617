import { Hono } from 'hono';
import type { EventoVoz } from '../../client/conversations/records';
import { requireUser } from '../accounts/accounts';
import { settings } from '../core/settings';

/** What each person's pages have yet to hear about calls. Nobody needs it after a restart. */
const queues = new Map<string, { seq: number; at: number; event: EventoVoz }[]>();
/** Counts the events. It starts from the clock, or pages would wait for old numbers after a restart. */
let last = Date.now();
/** Pages that wait for the next event of somebody. */
const waiting = new Set<{ sub: string; wake: () => void }>();

/** Long enough for a page that was out of reach. */
const KEPT = 120_000;
const MOST = 1000;
/** How long an answer is held back for news, in milliseconds. */
const HOLD = 400;

/** Tells every open page of somebody. */
export function emitEvent(sub: string, event: EventoVoz) {
  const now = Date.now();
  const queue = (queues.get(sub) ?? []).filter(({ at }) => at > now - KEPT).slice(-MOST);
  queues.set(sub, [...queue, { seq: ++last, at: now, event }]);
  for (const page of waiting) if (page.sub === sub) page.wake();
}

const started = Date.now();
const asked = new Map<string, number>();

/** Whether none of somebody's pages has asked for news for so long that there is probably none. */
export const isGone = (sub: string) => Date.now() - (asked.get(sub) ?? started) > settings.callPatience;

function nextEvent(sub: string) {
  return new Promise<void>((resolve) => {
    const page = { sub, wake };
    const timer = setTimeout(wake, HOLD);
    waiting.add(page);
    function wake() {
      clearTimeout(timer);
      waiting.delete(page);
      resolve();
    }
  });
}

/** Every page asks again and again. One that is connecting a call lets the answer wait a moment, and so hears at once. */
export const signalRoutes = new Hono().get('/api/voz/poll', async (c) => {
  const { id } = requireUser(c);
  asked.set(id, Date.now());
  const since = Number(c.req.query('desde')); // "agora" is no number: nothing is newer
  const news = () => (queues.get(id) ?? []).filter(({ seq }) => seq > since).map(({ event }) => event);
  if (c.req.query('espera') && !news().length) await nextEvent(id);
  return c.json({ seq: last, eventos: news() });
});
