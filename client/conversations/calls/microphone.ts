import { type Capture, capture, VOICE } from '../../shell/device/capture';

/** The other side is waiting while the permission prompt is open. */
const PERMISSION_TIMEOUT_MS = 5000;

/** Opens the microphone until `lifetime` aborts. Null when there is none, it is refused, or the answer takes too long. */
export async function midiaComPrazo(lifetime: AbortSignal, onSuspend: (suspended: boolean) => void): Promise<Capture | null> {
  const timeout = new AbortController();
  const timer = window.setTimeout(() => timeout.abort(), PERMISSION_TIMEOUT_MS);
  const signal = AbortSignal.any([lifetime, timeout.signal]);
  const aborted = new Promise<null>((resolve) => signal.addEventListener('abort', () => resolve(null)));
  const opened = capture(VOICE, { signal, onSuspend }).catch(() => null);
  return Promise.race([opened, aborted]).finally(() => window.clearTimeout(timer));
}
