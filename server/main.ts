import { serve } from '@hono/node-server';
import { HOUR_MS } from '../common/time';
import { app } from './app';
import { forgetOldAnswers } from './core/middleware';
import { settings } from './core/settings';
import { inOneWrite } from './core/store';
import { features } from './features';

/** The first start fills the town. Whoever opens the page meanwhile waits for it. */
const ready = settings.demo ? import('./demo').then(({ fillTown }) => fillTown()) : Promise.resolve();
ready.catch((error) => {
  console.error('A cidade de demonstração não ficou pronta. Confira se há espaço no disco e tente de novo.', error);
  process.exit(1);
});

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
  const taken = error.code === 'EADDRINUSE';
  console.error(taken ? `A porta ${settings.port} já está em uso. Escolha outra: PORT=${settings.port + 1} npm start` : error.message);
  process.exit(1);
});

for (const { everyMs, run } of [{ everyMs: HOUR_MS, run: forgetOldAnswers }, ...features.flatMap(({ jobs = [] }) => jobs)]) {
  void inOneWrite(run);
  setInterval(() => inOneWrite(run), everyMs);
}

// A slip in what nobody waits for, such as a timer, must not end everybody's calls.
process.on('uncaughtException', (error) => console.error(error));
