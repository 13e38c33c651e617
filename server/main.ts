import { serve } from '@hono/node-server';
import { app } from './app';
import { forgetOldAnswers } from './requests';
import { settings } from './settings';

if (settings.demo) await (await import('./demo')).fillTown();
forgetOldAnswers();
setInterval(forgetOldAnswers, 3_600_000).unref();

const server = serve({ fetch: app.fetch, port: settings.port, hostname: '127.0.0.1' }, ({ port }) => {
  console.log(`A Voralê está no ar em http://localhost:${port}`);
});

server.on('error', (error: NodeJS.ErrnoException) => {
  if (error.code !== 'EADDRINUSE') throw error;
  console.error(`A porta ${settings.port} já está em uso. Escolha outra: PORT=${settings.port + 1} npm start`);
  process.exit(1);
});
