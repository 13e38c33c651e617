import { once } from 'node:events';
import { createServer } from 'node:net';
import { settings } from './settings';

/** Ends a start that cannot have its port. */
export function exitForPort({ code, message }: NodeJS.ErrnoException): never {
  const { port } = settings;
  if (code === 'EADDRINUSE') console.error(`A porta ${port} já está em uso. Escolha outra: PORT=${port + 1} npm start`);
  else if (code === 'EACCES') console.error(`A porta ${port} só abre para o administrador do sistema. Escolha outra: PORT=4000 npm start`);
  else console.error(message);
  process.exit(1);
}

/** Tries the port before the work of a start, which keeps the thread so busy that a refusal would be heard only after it. */
export async function requirePort() {
  const probe = createServer().listen(settings.port, '127.0.0.1');
  await once(probe, 'listening').catch(exitForPort);
  await once(probe.close(), 'close');
}
