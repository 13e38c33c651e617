import { createHash } from 'node:crypto';
import type { Context, MiddlewareHandler } from 'hono';
import { openSession, whoAsks } from './accounts';
import { Refusal } from './fields';
import { settings } from './settings';
import { Collection, inOneWrite } from './store';

/** The answer to a write, kept for somebody who never received it. */
interface Answer {
  id: string;
  at: number;
  status: number;
  body: string;
  /** The account that this write signed in. */
  signedIn?: string;
}

const answers = new Collection<Answer>('answers');
/** Writes that are being answered right now, by the same name. */
const underWay = new Map<string, Promise<void>>();

const changes = (c: Context) => !['GET', 'HEAD', 'OPTIONS'].includes(c.req.method);

/** A cookie goes along from every port of this machine and from every link, so what changes something must come from our own pages. */
export const ownPagesOnly: MiddlewareHandler = async (c, next) => {
  if (changes(c)) {
    const origin = c.req.header('origin');
    const site = c.req.header('sec-fetch-site');
    const own = origin ? URL.canParse(origin) && new URL(origin).host === c.req.header('host') : !site || site === 'same-origin';
    if (!own) return c.json({ error: 'Este pedido não veio da Voralê. Abra a página e tente de novo.' }, 403);
  }
  await next();
};

/**
 * Keeps all that a request changes in one write, and gives a write that is repeated under the same `Idempotency-Key`
 * the first answer instead of a second effect.
 */
export const onceOnly: MiddlewareHandler = async (c, next) => {
  const key = c.req.header('idempotency-key');
  if (!changes(c)) return next();
  if (!key) return inOneWrite(next);

  // The account belongs to the name: nobody gets somebody else's answer. So does the body: another text is another write.
  // A file would be spoilt by reading it as text; its length tells enough.
  const body = /json|text/.test(c.req.header('content-type') ?? '') ? await c.req.text() : (c.req.header('content-length') ?? '');
  const id = createHash('sha256')
    .update(JSON.stringify([key, c.req.method, c.req.path, whoAsks(c)?.id, body]))
    .digest('base64url');

  while (underWay.has(id)) await underWay.get(id);
  const first = answers.get(id);
  if (first) {
    if (first.signedIn) openSession(c, first.signedIn);
    return c.body(first.body, first.status as 200, { 'content-type': 'application/json' });
  }

  let done = () => {};
  underWay.set(id, new Promise((resolve) => (done = resolve)));
  try {
    await inOneWrite(async () => {
      await next();
      const json = c.res.headers.get('content-type')?.includes('json');
      if (c.res.status >= 500 || c.res.status === 429 || !json) return; // a repeat may do better
      answers.add({ id, at: Date.now(), status: c.res.status, body: await c.res.clone().text(), signedIn: c.get('signedIn') });
    });
  } finally {
    underWay.delete(id);
    done();
  }
};

/** A sign-in that is repeated signs in once more; not after the account's password has changed. */
export function forgetSignIns(sub: string) {
  for (const answer of answers.filter(({ signedIn }) => signedIn === sub)) answers.remove(answer.id);
}

export function forgetOldAnswers(now = Date.now()) {
  for (const answer of answers.all()) if (now - answer.at > settings.answerLife) answers.remove(answer.id);
}

/** Every failure reaches the person as a sentence. */
export function explainFailure(error: Error, c: Context) {
  if (error instanceof Refusal) return c.json({ ...error.data, error: error.message }, error.status);
  console.error(`${c.req.method} ${c.req.path}`, error);
  return c.json({ error: 'Algo deu errado do nosso lado. Tente de novo daqui a pouco.' }, 500);
}
