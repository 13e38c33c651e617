import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:net';

export interface Server {
  url: string;
  /** SIGTERM, or SIGKILL for the test that pulls the plug. */
  stop(signal?: NodeJS.Signals): Promise<void>;
}

export async function freePort() {
  const probe = createServer().listen(0, '127.0.0.1');
  await once(probe, 'listening');
  const { port } = probe.address() as { port: number };
  probe.close();
  await once(probe, 'close');
  return port;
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
