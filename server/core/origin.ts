import type { Context, MiddlewareHandler } from 'hono';

export const isSafeMethod = (c: Context) => ['GET', 'HEAD', 'OPTIONS'].includes(c.req.method);

/** A cookie goes along from every port of this machine and from every link, so what changes something must come from our own pages. */
export const requireSameOrigin: MiddlewareHandler = async (c, next) => {
  if (!isSafeMethod(c)) {
    const origin = c.req.header('origin');
    const site = c.req.header('sec-fetch-site');
    const own = origin ? URL.canParse(origin) && new URL(origin).host === c.req.header('host') : !site || site === 'same-origin';
    if (!own) return c.json({ error: 'Este pedido não veio da Voralê. Abra a página e tente de novo.' }, 403);
  }
  await next();
};
