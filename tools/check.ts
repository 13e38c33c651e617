import { spawnSync } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

const bin = (name: string) => join('node_modules', '.bin', name);
const run = (name: string, ...args: string[]) =>
  spawnSync(bin(name), args, { stdio: 'inherit', shell: process.platform === 'win32' }).status === 0;

/**
 * Where html or body look for something deep inside them, the browser searches the whole page again after every change
 * anywhere: in a long feed that takes several frames. A child, as in "html:has(> body > .sheet)", is found at once.
 */
function noRootSearches() {
  const search = /^\s*(html|body|main|:root|\.app|\.feed|#view-[\w-]+)[^\s,{]*:has\((?!>)/m;
  const styles = readdirSync('client', { recursive: true, encoding: 'utf8' }).filter((file) => file.endsWith('.css'));
  const found = styles.filter((file) => search.test(readFileSync(join('client', file), 'utf8')));
  for (const file of found) console.error(`client/${file}: ":has()" on the whole page has to name a child (tools/check.ts says why).`);
  return !found.length;
}

/** Types, style, import circles and migrations; `--fix` mends what can be mended by itself. */
export const check = (fix = false) =>
  [
    run('biome', 'check', ...(fix ? ['--write'] : []), '.'),
    run('tsc', '-p', 'client'),
    run('tsc', '-p', 'client/shell/worker'),
    run('tsc', '-p', '.'),
    spawnSync(process.execPath, ['tools/run.mjs', 'migrations', '--check'], { stdio: 'inherit' }).status === 0,
    noRootSearches(),
  ].every(Boolean);

if (process.argv[1]?.endsWith('check.ts') && !check(process.argv.includes('--fix'))) process.exit(1);
