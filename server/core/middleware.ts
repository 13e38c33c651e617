import { createHash } from 'node:crypto';
import type { Context, MiddlewareHandler } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { currentUser, openSession } from '../accounts/accounts';
import { Refusal } from './fields';
import { settings } from './settings';
import { Collection, inOneWrite, takeBack } from './store';

/** The answer to a write, kept for somebody who never received it. */
interface Answer {
  id: string;
  at: number;
  body: string;
  /** The account that this write signed in. */
  signedIn?: string;
}

const answers = new Collection<Answer>('answers');
/** Writes that are being answered right now, by the same name. */
const underWay = new Map<string, Promise<void>>();

const changes = (c: Context) => !['GET', 'HEAD', 'OPTIONS'].includes(c.req.method);

/** A cookie goes along from every port of this machine and from every link, so what changes something must come from our own pages. */
export const requireSameOrigin: MiddlewareHandler = async (c, next) => {
  if (changes(c)) {
    const origin = c.req.header('origin');
    const site = c.req.header('sec-fetch-site');
    const own = origin ? URL.canParse(origin) && new URL(origin).host === c.req.header('host') : !site || site === 'same-origin';
    if (!own) return c.json({ error: 'Este pedido não veio da Voralê. Abra a página e tente de novo.' }, 403);
  }
  await next();
};

/** What is typed or put together by a page, in place of a file. */
const isText = (c: Context) => /^(application\/json|text\/)/.test(c.req.header('content-type') ?? '');

const limit = (maxSize: number, refusal: string) =>
  bodyLimit({
    maxSize,
    onError: () => {
      throw new Refusal(413, refusal);
    },
  });
const textLimit = limit(5 * 1024 * 1024, 'Este texto é longo demais. Encurte e envie de novo.');
const fileLimit = limit(settings.uploadLimit, 'Este arquivo é grande demais. Diminua ou corte antes de enviar.');

/** A request is read into memory, so there is an end to what it may bring. */
export const limitBodySize: MiddlewareHandler = (c, next) => (isText(c) ? textLimit : fileLimit)(c, next);

/** What a request changes is kept in one write, or not at all where it is refused. */
const keepTogether = (c: Context, work: () => Promise<void>) =>
  inOneWrite(async () => {
    await work();
    if (c.res.status >= 400) takeBack();
  });

/**
 * A write that is repeated under the same `Idempotency-Key` gets the first answer instead of a second effect. One that
 * was refused had no effect and is tried anew. An answer without JSON is not kept either: the right one for what comes
 * every few seconds and may well happen twice, such as somebody's position. Nor is one that says "no-store".
 */
export const idempotency: MiddlewareHandler = async (c, next) => {
  const key = c.req.header('idempotency-key');
  if (!changes(c)) return next();
  if (!key) return keepTogether(c, next);

  // The account belongs to the name: nobody gets somebody else's answer. So does the body: another text is another write.
  // A file would be spoilt by reading it as text; its length tells enough.
  const body = isText(c) ? await c.req.text() : (c.req.header('content-length') ?? '');
  const id = createHash('sha256')
    .update(JSON.stringify([key, c.req.method, c.req.path, currentUser(c)?.id, body]))
    .digest('base64url');

  while (underWay.has(id)) await underWay.get(id);
  const first = answers.get(id);
  if (first) {
    if (first.signedIn) openSession(c, first.signedIn);
    return c.body(first.body, 200, { 'content-type': 'application/json' });
  }

  let done = () => {};
  underWay.set(id, new Promise((resolve) => (done = resolve)));
  try {
    await keepTogether(c, async () => {
      await next();
      const { ok, headers } = c.res;
      if (!ok || !headers.get('content-type')?.includes('json') || headers.get('cache-control') === 'no-store') return;
      answers.add({ id, at: Date.now(), body: await c.res.clone().text(), signedIn: c.get('signedIn') });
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

export function forgetOldAnswers() {
  for (const { id } of answers.filter(({ at }) => at < Date.now() - settings.answerLife)) answers.remove(id);
}

/** Every failure reaches the person as a sentence. */
export function handleError(error: Error, c: Context) {
  if (error instanceof Refusal) return c.json({ ...error.data, error: error.message }, error.status);
  // Who hung up half-way through a request is no trouble of ours.
  if ((error as NodeJS.ErrnoException).code !== 'ECONNRESET') console.error(`${c.req.method} ${c.req.path}`, error);
  return c.json({ error: 'Algo deu errado do nosso lado. Tente de novo daqui a pouco.' }, 500);
}
