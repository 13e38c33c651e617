import type { Context } from 'hono';

/**
 * Ends a request with a sentence for the person, and rolls back its transaction. `data` is sent beside `error`. Status 200
 * is for screens that read only `{ ok: false, error }`.
 */
export class Refusal extends Error {
  constructor(
    readonly status: 200 | 400 | 401 | 403 | 404 | 409 | 410 | 411 | 413 | 414 | 415 | 422 | 429 | 507,
    message: string,
    readonly data: Record<string, unknown> = {},
  ) {
    super(message);
  }
}

/** Ends the work of a request that nobody waits for any more. */
export const disconnected = () => Object.assign(new Error('The client has disconnected.'), { code: 'ECONNRESET' });

/** Aborts when the client disconnects. It is made when first asked for, and would say nothing of a client that is gone by then. */
export function signalOf(c: Context) {
  if (c.env?.outgoing?.destroyed) throw disconnected();
  return c.req.raw.signal;
}

/** Every failure reaches the person as a sentence. */
export function handleError(error: Error, c: Context) {
  if (error instanceof Refusal) {
    return c.json({ ...(error.status === 200 && { ok: false }), ...error.data, error: error.message }, error.status);
  }
  // A client that disconnects half-way through its request is not a fault of the server.
  if ((error as NodeJS.ErrnoException).code !== 'ECONNRESET') console.error(`${c.req.method} ${c.req.path}`, error);
  return c.json({ error: 'Algo deu errado do nosso lado. Tente de novo daqui a pouco.' }, 500);
}
