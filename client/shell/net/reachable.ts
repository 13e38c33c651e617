import { wait } from '../dom/timing';

const PROBE_TIMEOUT_MS = 8000;
const RETRY_MS = 500;

/** Rejects while the server cannot be reached. The service worker does not answer a HEAD request. */
export const probeServer = () => fetch('/', { method: 'HEAD', cache: 'no-store', signal: AbortSignal.timeout(PROBE_TIMEOUT_MS) });

let waiting: Promise<void> | undefined;

/** Resolves once the server answers, which is at once unless there is a cut. All who wait share the requests. */
export function whenReachable() {
  waiting ??= untilAnswered().finally(() => (waiting = undefined));
  return waiting;
}

async function untilAnswered() {
  while (!(await probeServer().catch(() => null))?.ok) await wait(RETRY_MS);
}
