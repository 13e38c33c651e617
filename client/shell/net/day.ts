import { MINUTE_MS } from '../../../common/time';
import { runIsolated } from '../router';
import { serverNow } from './clock';
import { poll } from './poll';
import { probeServer } from './reachable';

const listeners = new Set<() => unknown>();
const today = () => new Date(serverNow()).toDateString();
let day = today();

async function checkDay() {
  if (day === today()) return;
  await probeServer(); // a laptop wakes before its network: lists that failed to load then would stay yesterday's
  day = today();
  for (const listener of listeners) runIsolated(listener);
}

poll(checkDay, { everyMs: MINUTE_MS, immediate: false });

/** Calls `listener` when another day has begun, once somebody sees the page: what says "hoje" is no longer true. */
export function onNewDay(listener: () => unknown, signal?: AbortSignal) {
  if (signal?.aborted) return;
  listeners.add(listener);
  signal?.addEventListener('abort', () => listeners.delete(listener), { once: true });
}
