import { createHash } from 'node:crypto';
import { test } from '@playwright/test';

/** Random numbers from 0 to 1 that depend only on the run's seed and the test's title: `SEED=… npm test` repeats them. */
export function seededRandom() {
  const seed = `${process.env.SEED} ${test.info().title}`;
  let count = 0;
  return () => createHash('sha256').update(`${seed} ${count++}`).digest().readUInt32BE() / 2 ** 32;
}
