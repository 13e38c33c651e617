import { post, wasAnswered } from '../request';
import { poll } from './poll';

const PROBE_TIMEOUT_MS = 8000;
const RETRY_MS = 1000;

/** Rejects while the server cannot be reached. The service worker does not answer a HEAD request. */
export const probeServer = () => fetch('/', { method: 'HEAD', cache: 'no-store', signal: AbortSignal.timeout(PROBE_TIMEOUT_MS) });

const MAX_PAUSE_MS = 3000;

/**
 * For a write that must not be left in doubt: where its answer is lost, `send` runs once more when the server is back, which then
 * gives the answer that it kept.
 */
export const sendSurely = <T>(send: () => Promise<T>) =>
  send().catch(async (failure) => {
    if (wasAnswered(failure)) throw failure;
    await Promise.race([whenReachable(), new Promise((resolve) => setTimeout(resolve, MAX_PAUSE_MS))]);
    return send();
  });

/** `post` for such a write, as an order is. */
export const postSurely = <T = unknown>(path: string, body?: object) => sendSurely(() => post<T>(path, body));

let waiting: Promise<void> | undefined;

/** Resolves once the server answers, which is at once unless there is a cut. All who wait share the requests. */
export function whenReachable() {
  waiting ??= untilAnswered().finally(() => (waiting = undefined));
  return waiting;
}

async function untilAnswered() {
  const answered = new AbortController();
  const probe = async () => (await probeServer().catch(() => null))?.ok && answered.abort();
  poll(probe, { everyMs: RETRY_MS, signal: answered.signal, whileHidden: true });
  await new Promise((resolve) => answered.signal.addEventListener('abort', resolve));
}
