import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { ensureBrowser, installEngines } from './browser';
import { buildClient } from './build';
import { check } from './check';
import { fetchPhotographs } from './photographs';

// `npm test -- feed` runs the tests of one folder or file, without the checks.
const only = process.argv.slice(2);
ensureBrowser();
if (process.env.CI && !only.length) installEngines(); // for `npm run test:browsers`, which follows
fetchPhotographs();
if (!only.length && !check()) process.exit(1);
await buildClient();
const run = spawnSync(join('node_modules', '.bin', 'playwright'), ['test', ...only], {
  stdio: 'inherit',
  shell: process.platform === 'win32',
});
process.exit(run.status ?? 1);
