import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { freePort } from '../../tests/support/server';
import { townKey } from '../../tests/support/setup';
import type { Plan } from './fill';

const folder = mkdtempSync(join(tmpdir(), 'vorale-bench-'));
process.on('exit', () => rmSync(folder, { recursive: true, force: true }));

/**
 * Fills a town, 100 for the large one, and starts a server of its own for it. `probe` is loaded into that server: it answers
 * what `ask` sends, and ends the server with this process.
 */
export async function startTown(scale: number, probe: string, settings: Record<string, string>, errors: 'inherit' | 'ignore' = 'inherit') {
  const port = await freePort();
  const env = { ...process.env, DATA_DIR: join(folder, String(scale)), PORT: String(port), DEMO: '0', ...settings };
  cpSync(fillOnce(scale), env.DATA_DIR, { recursive: true });
  const plan: Plan = JSON.parse(readFileSync(join(env.DATA_DIR, 'plan.json'), 'utf8'));

  const began = performance.now();
  const server = spawn(process.execPath, ['--import', 'tsx', '--import', probe, 'server/main.ts'], {
    env,
    stdio: ['ignore', 'pipe', errors, 'ipc'],
  });
  server.on('exit', () => process.exit(1));
  await once(server.stdout as NodeJS.ReadableStream, 'data');
  async function ask<Answer>(question: string): Promise<Answer> {
    server.send(question);
    return (await once(server, 'message'))[0];
  }
  return { ...plan, port, pid: server.pid, ask, startSeconds: (performance.now() - began) / 1000 };
}

/** The large town takes minutes to fill, so it is kept like those of the tests. */
function fillOnce(scale: number) {
  const features = readdirSync('tools/bench-server/features').map((name) => `features/${name}`);
  const sources = ['fill.ts', 'town.ts', ...features.sort()].map((name) => `tools/bench-server/${name}`);
  const filled = `test-results/bench-town-${scale}-${townKey(...sources)}`;
  if (existsSync(filled)) return filled;
  const unfinished = `${filled}-${process.pid}`;
  const env = { ...process.env, DATA_DIR: unfinished, DEMO: '0' };
  execFileSync(process.execPath, ['--import', 'tsx', 'tools/bench-server/fill.ts', String(scale)], { env, stdio: 'inherit' });
  renameSync(unfinished, filled);
  return filled;
}
