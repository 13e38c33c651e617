import type { Hono } from 'hono';
import type { Rows } from './little-by-little';

/** Runs at the start and then at its interval, each time in a transaction: deadlines that have passed, sums that change by themselves. */
export interface Job {
  everyMs: number;
  run(): void;
}

/** Names rows that nobody needs any more. There may be a day's or a week's, so they are deleted little by little. */
export interface Removal {
  everyMs: number;
  expired(): Rows[];
}

/** What a folder's `index.ts` exports. */
export interface Feature {
  routes: Hono[];
  jobs?: (Job | Removal)[];
  /** `() => import('./demo')`: its part of the demo town. Filled once, in one transaction, in the order of features.ts. */
  demo?: () => Promise<{ fillDemo(): unknown }>;
}
