import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, cpSync, existsSync, mkdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { delimiter, resolve } from 'node:path';
import { expect, test } from '../support/fixtures';

/** Stands in for npm: notes how it was called, puts half of the packages there, and ends only if it may. */
const NPM = `#!/bin/sh
echo "$1" >> "$PROJECT/calls"
mkdir -p node_modules
ln -sfn "$PACKAGES/esbuild" node_modules/esbuild
[ -e "$PROJECT/slow" ] && touch "$PROJECT/half" && exec sleep 20
ln -sfn "$PACKAGES/tsx" node_modules/tsx
echo {} > node_modules/.package-lock.json
`;

test('what is found half installed installs itself anew', async () => {
  const project = test.info().outputPath('a cidade');
  const write = (name: string, text: string) => writeFileSync(`${project}/${name}`, text);
  mkdirSync(`${project}/tools`, { recursive: true });
  cpSync('tools/run.mjs', `${project}/tools/run.mjs`);
  write('tools/hello.ts', "console.log('Bom dia' as string);");
  write('package.json', '{ "type": "module" }');
  write(
    'package-lock.json',
    '{ "packages": { "": {}, "node_modules/esbuild": {}, "node_modules/tsx": {}, "node_modules/mac": { "optional": true } } }',
  );
  write('npm', NPM);
  chmodSync(`${project}/npm`, 0o755);

  const env = { ...process.env, PATH: `${project}${delimiter}${process.env.PATH}`, PROJECT: project, PACKAGES: resolve('node_modules') };
  const start = () => spawn(process.execPath, [`${project}/tools/run.mjs`, 'hello'], { env, stdio: ['ignore', 'pipe', 'inherit'] });
  /** What npm was asked to do until the tool ran. */
  const callsOfStart = async () => {
    write('calls', '');
    const run = start();
    const said = (await run.stdout.toArray()).join('');
    expect(said).toContain('Bom dia');
    return readFileSync(`${project}/calls`, 'utf8').trim();
  };
  const interrupt = async (signal: NodeJS.Signals) => {
    write('slow', '');
    const run = start();
    await expect.poll(() => existsSync(`${project}/half`)).toBe(true);
    run.kill(signal);
    await once(run, 'exit');
    for (const name of ['slow', 'half']) rmSync(`${project}/${name}`);
  };
  const changeLock = () => utimesSync(`${project}/package-lock.json`, new Date(), new Date(Date.now() + 1000));

  await interrupt('SIGINT');
  expect(await callsOfStart()).toBe('ci');
  expect(await callsOfStart()).toBe('');
  rmSync(`${project}/node_modules/tsx`);
  expect(await callsOfStart()).toBe('install');
  changeLock();
  await interrupt('SIGKILL');
  expect(await callsOfStart()).toBe('ci');
});
