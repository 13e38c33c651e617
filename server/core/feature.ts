import type { Hono } from 'hono';

/** Runs at the start and then at its interval, each time in a transaction: deadlines that have passed, rows that have expired. */
export interface Job {
  everyMs: number;
  run(): void;
}

/** What a folder's `index.ts` exports. */
export interface Feature {
  routes: Hono[];
  jobs?: Job[];
  /** `() => import('./demo')`: its part of the demo town. Filled once, in one transaction, in the order of features.ts. */
  demo?: () => Promise<{ fillDemo(): unknown }>;
}
