import { serve } from '@hono/node-server';
import { app } from './app';
import { forgetOldAnswers } from './requests';
import { settings } from './settings';

/** The first start fills the town. Whoever opens the page meanwhile waits for it. */
const ready = settings.demo ? import('./demo').then(({ fillTown }) => fillTown()) : Promise.resolve();

const fetch: typeof app.fetch = async (...request) => {
  await ready;
  return app.fetch(...request);
};

const server = serve({ fetch, port: settings.port, hostname: '127.0.0.1' }, async () => {
  await ready;
  console.log(`A Voralê está no ar em ${settings.address}`);
  if (settings.demo) console.log('Entre como "marina" ou como "caio"; a senha dos dois é "vorale123".');
});

server.on('error', (error: NodeJS.ErrnoException) => {
  if (error.code !== 'EADDRINUSE') throw error;
  console.error(`A porta ${settings.port} já está em uso. Escolha outra: PORT=${settings.port + 1} npm start`);
  process.exit(1);
});

forgetOldAnswers();
setInterval(forgetOldAnswers, 3_600_000).unref();
