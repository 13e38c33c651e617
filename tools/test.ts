import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join, resolve } from 'node:path';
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
const run = spawnSync(join('node_modules', '.bin', 'playwright'), ['test', ...only.map(anchorPath)], {
  stdio: 'inherit',
  shell: process.platform === 'win32',
});
process.exit(run.status ?? 1);

/** Playwright looks for a name anywhere in a file's whole path: `feed` would also run flash/feed.test.ts. */
function anchorPath(name: string, i: number) {
  const [, path = '', line = ''] = /^(?:tests\/)?(.*?)\/?((?::\d+)*)$/.exec(name) ?? [];
  const whole = resolve('tests', path);
  const isText = /^--?g[^=]*$/.test(only[i - 1] ?? ''); // what follows `--grep` is part of a test's title
  if (isText || ![whole, `${whole}.test.ts`].some((file) => existsSync(file))) return name;
  return `^${whole.replace(/[^\w/]/g, '\\$&')}(?![\\w-])${line}`;
}
