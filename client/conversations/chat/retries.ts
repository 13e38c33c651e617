import { wait } from '../../shell/dom/timing';
import { isRefusal } from './outbox';

const MAX_ATTEMPTS = 3;
const RETRY_STEP_MS = 700;

/** Repeats a request that got no answer. */
export async function withRetries<T>(request: () => Promise<T>): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await request();
    } catch (error) {
      if (attempt === MAX_ATTEMPTS || isRefusal(error)) throw error;
      await wait(RETRY_STEP_MS * attempt);
    }
  }
}
