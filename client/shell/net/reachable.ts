import { post, RequestFailure, refusalText, wasAnswered } from '../request';
import { poll } from './poll';

const PROBE_TIMEOUT_MS = 8000;
const RETRY_MS = 1000;

/**
 * Rejects while the server cannot be reached. It asks for what neither the service worker nor a web server in front can answer: those
 * have the pages also while the server restarts.
 */
export async function probeServer() {
  const { ok, status } = await fetch('/api/session', {
    method: 'HEAD',
    cache: 'no-store',
    signal: AbortSignal.timeout(PROBE_TIMEOUT_MS),
  });
  if (!ok) throw new Error(`Probe answered with ${status}`);
}

/** A lift or a tunnel. */
const MAX_CUT_MS = 30_000;

const IN_DOUBT = 'A conexão caiu, e não sabemos se deu certo. Confira antes de tentar de novo.';

/**
 * For a write that must not be left in doubt: where its answer is lost, `send` runs once more when the server is back, which then
 * gives the answer that it kept. If that is lost, too, nobody knows what the server did, and the failure says so with `inDoubt`.
 */
export const sendSurely = <T>(send: () => Promise<T>, inDoubt = IN_DOUBT) =>
  send().catch(async (failure) => {
    if (wasAnswered(failure)) throw failure;
    await Promise.race([whenReachable(), new Promise((resolve) => setTimeout(resolve, MAX_CUT_MS))]);
    return send().catch((again) => {
      if (wasAnswered(again)) throw again;
      const error = refusalText(again, inDoubt);
      throw new RequestFailure(error, { error }, 503);
    });
  });

/** `post` for such a write, as an order is. */
export const postSurely = <T = unknown>(path: string, body?: object, inDoubt?: string) => sendSurely(() => post<T>(path, body), inDoubt);

let waiting: Promise<void> | undefined;

/** Resolves once the server answers, which is at once unless there is a cut. All who wait share the requests. */
export function whenReachable() {
  waiting ??= untilAnswered().finally(() => (waiting = undefined));
  return waiting;
}

async function untilAnswered() {
  const answered = new AbortController();
  const probe = () =>
    probeServer().then(
      () => answered.abort(),
      () => {},
    );
  poll(probe, { everyMs: RETRY_MS, signal: answered.signal, whileHidden: true });
  await new Promise((resolve) => answered.signal.addEventListener('abort', resolve));
}
