import { Hono } from 'hono';
import { compress } from 'hono/compress';
import { handleError, idempotency, limitBodySize, requireSameOrigin } from './core/middleware';
import { pages } from './core/pages';
import { features } from './features';

/** Every family of calls, and after them the pages. */
export const app = new Hono();

app.onError(handleError);
app.use(requireSameOrigin);
app.use('/api/*', compress());
app.use(limitBodySize);
app.use(idempotency);

for (const routes of features.flatMap((feature) => feature.routes)) app.route('/', routes);

app.all('/api/*', (c) => c.json({ error: 'Esta parte da Voralê ainda não existe neste servidor.' }, 404));
app.route('/', pages);
