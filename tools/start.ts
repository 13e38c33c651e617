import { type ChildProcess, spawn } from 'node:child_process';
import { watch } from 'node:fs';
import { buildClient } from './build';

const dev = process.argv.includes('--dev');
await buildClient({ dev });

if (!dev) {
  await import('../server/main');
} else {
  // Rebuilds and restarts on change. An open page notices that the server came back, and loads itself anew.
  let server: ChildProcess | undefined;
  const serve = () => {
    server?.kill();
    server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], { stdio: 'inherit', env: { ...process.env, DEV: '1' } });
  };
  const soon = (work: () => unknown) => {
    let timer: NodeJS.Timeout;
    return () => {
      clearTimeout(timer);
      timer = setTimeout(work, 60);
    };
  };
  serve();
  const rebuild = soon(() => buildClient({ dev }).then(serve, () => {})); // esbuild has said what is wrong
  watch('client', { recursive: true }, rebuild);
  watch('server', { recursive: true }, soon(serve));
}
