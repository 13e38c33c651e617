import { type ChildProcess, spawn } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { copyFileSync, linkSync, mkdirSync, readdirSync, statSync } from 'node:fs';
import { createServer } from 'node:net';
import { join } from 'node:path';

export interface Server {
  url: string;
  /** SIGTERM, or SIGKILL for the test that pulls the plug. */
  stop(signal?: NodeJS.Signals): Promise<void>;
}

/**
 * Below the range that the system hands out to connections, one of which would now and then take it before the server does.
 * So would another worker of the same run, or while a server restarts: each has ports of its own.
 */
export async function freePort(): Promise<number> {
  const port = 11_000 + 500 * Number(process.env.TEST_PARALLEL_INDEX ?? 40) + randomInt(500);
  const probe = createServer().listen(port, '127.0.0.1');
  try {
    await once(probe, 'listening');
  } catch {
    return freePort();
  }
  await once(probe.close(), 'close');
  return port;
}

/** A data folder like one of the towns in TOWNS. Files that people sent never change, so those are shared. */
export function copyTown(name: 'empty' | 'demo' | 'hostile', folder: string) {
  const town = `${process.env.TOWNS}/${name}`;
  mkdirSync(folder, { recursive: true });
  for (const path of readdirSync(town, { recursive: true, encoding: 'utf8' })) {
    const [from, to] = [join(town, path), join(folder, path)];
    if (statSync(from).isDirectory()) mkdirSync(to);
    else if (path.startsWith('media')) linkSync(from, to);
    else copyFileSync(from, to);
  }
}

/** Starts a server of its own; `env` holds its settings, DATA_DIR among them. Resolves when it answers. Tests use the fixture `ownServer`. */
export async function startServer(env: Record<string, string>): Promise<Server> {
  const port = env.PORT ?? String(await freePort());
  const server: ChildProcess = spawn(
    process.execPath,
    process.env.SERVER_BUNDLE ? [process.env.SERVER_BUNDLE] : ['--import', 'tsx', 'server/main.ts'],
    {
      env: { ...process.env, ...env, PORT: port },
      stdio: ['ignore', 'pipe', 'inherit'],
    },
  );
  const ended = once(server, 'exit');
  await Promise.race([
    once(server.stdout as NodeJS.ReadableStream, 'data'),
    ended.then(([code]) => {
      throw new Error(`The server did not start (${code}).`);
    }),
  ]);
  return {
    url: `http://localhost:${port}`,
    async stop(signal = 'SIGTERM') {
      server.kill(signal);
      await ended;
    },
  };
}
