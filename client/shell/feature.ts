import type { TapHandler } from './dom/taps';
import type { View } from './router';

/** What a feature's `routes.ts` exports: all that the start-up knows of it. Its code is reached by `import()`. */
export interface Feature {
  views?: View[];
  /** By selector, what loads the handler of a tap. The tap waits for it. */
  taps?: Record<string, () => Promise<TapHandler>>;
  /** Runs before the first screen is drawn, so only for what that screen needs. */
  start?(): void;
  /** Run once the first screen stands and the session is known. One that fails does not stop the others. */
  deferred?: (() => unknown)[];
}
