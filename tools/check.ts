import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { checkStyles } from './check-styles';

const bin = (name: string) => join('node_modules', '.bin', name);
const run = (name: string, ...args: string[]) =>
  spawnSync(bin(name), args, { stdio: 'inherit', shell: process.platform === 'win32' }).status === 0;

/** Types, style, import circles and migrations; `--fix` mends what can be mended by itself. */
export const check = (fix = false) =>
  [
    run('biome', 'check', ...(fix ? ['--write'] : []), '.'),
    run('tsc', '-p', 'client'),
    run('tsc', '-p', 'client/shell/worker'),
    run('tsc', '-p', '.'),
    spawnSync(process.execPath, ['tools/run.mjs', 'migrations', '--check'], { stdio: 'inherit' }).status === 0,
    checkStyles(),
  ].every(Boolean);

if (process.argv[1]?.endsWith('check.ts') && !check(process.argv.includes('--fix'))) process.exit(1);
