import { type ChildProcess, spawn } from 'node:child_process';
import { requirePort } from '../server/core/port';
import { buildClient, prepareFolder } from './build';

await requirePort();
prepareFolder();
console.log('Preparando as páginas…');
if (process.argv.includes('--dev')) await startDev();
else {
  await buildClient();
  await import('../server/main');
}

/** Rebuilds and restarts on change. An open page notices that the server came back, and loads itself anew. */
async function startDev() {
  const { watch } = await import('chokidar'); // `fs.watch` goes deaf to files that an editor or a change of branch replaces
  let server: ChildProcess | undefined;
  const serve = () => {
    server?.kill();
    server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], { stdio: 'inherit', env: { ...process.env, DEV: '1' } });
  };
  const report = (error: Error) => 'errors' in error || console.error(error.message); // esbuild has reported its own
  const rebuild = () => buildClient({ dev: true }).then(serve, report);
  const debounce = (work: () => unknown) => {
    let timer: NodeJS.Timeout;
    return () => {
      clearTimeout(timer);
      timer = setTimeout(work, 60);
    };
  };
  void rebuild();
  const onClientChange = debounce(rebuild);
  watch(['client', 'common'], { ignoreInitial: true }).on('all', onClientChange);
  watch('server', { ignoreInitial: true }).on('all', debounce(serve));
  process.on('exit', () => server?.kill());
  process.on('SIGTERM', () => process.exit()); // by itself the signal ends a process without "exit"
}
