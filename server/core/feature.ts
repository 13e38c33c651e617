import type { Hono } from 'hono';

/** Work that runs at the start and then again and again: deadlines that have passed, records that have had their time. */
export interface Job {
  everyMs: number;
  run(): void;
}

/** What a folder's `index.ts` exports. */
export interface Feature {
  // biome-ignore lint/suspicious/noExplicitAny: routes of any bindings
  routes: Hono<any>[];
  jobs?: Job[];
}
