import { poll } from '../net/poll';

/** How long the start waits for the session and the cities before it goes on without them. */
export const STARTUP_TIMEOUT_MS = 5000;
const RETRY_MS = 3000;

/** Repeats a request that failed at the start until `attempt` resolves with true. */
export function retryUntilDone(attempt: () => Promise<boolean>) {
  const done = new AbortController();
  poll(async () => (await attempt()) && done.abort(), { everyMs: RETRY_MS, signal: done.signal, immediate: false });
}
