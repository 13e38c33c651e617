import { blockReload } from './boot/reload-guard';
import { readReply } from './net/reply';
import { avisoRapido } from './toast';

/** What `api` gives a guest where only members get an answer. */
interface Unauthorized {
  unauthorized: true;
}

/** A refusal of the server; `message` is its text for the person, `data` the whole reply. */
export class RequestFailure extends Error {
  constructor(
    message: string,
    readonly data: Record<string, unknown> | null,
    readonly status = 0,
  ) {
    super(message);
  }
}

interface Options {
  method?: string;
  /** JSON text. */
  body?: string;
  /** In place of the usual ones. */
  headers?: Record<string, string>;
  /**
   * Names this write: repeated under the same name it has no second effect. Without one, two equal writes at the same time
   * count as one, which is right for a double tap and wrong for what each tap turns on and off.
   */
  key?: string;
  /** Ends the waiting, and with it the request. */
  signal?: AbortSignal;
}

/**
 * Sends a request to the server and gives its parsed reply: a marker for a guest where only members get an answer, null
 * where the reply has no JSON. Any other failure is thrown, with the server's text.
 */
// biome-ignore lint/suspicious/noExplicitAny: each caller names the reply it expects
export async function api<Reply = any>(path: string, options: Options = {}): Promise<Reply & Partial<Unauthorized>> {
  const { method = 'GET', headers = { 'Content-Type': 'application/json' }, signal } = options;
  const { status, kept, data } =
    method === 'GET' ? await sendRead(path, headers, signal) : await sendWrite(path, { ...options, method, headers });
  setReachable(!kept);
  if (status === 401) return { unauthorized: true } as Reply & Unauthorized;
  if (status < 200 || status > 299) throw new RequestFailure(data?.error || `Erro ${status}`, data, status);
  return data;
}

let reachable = true;
const reachabilityListeners: ((reachable: boolean) => unknown)[] = [];

/** Tells whether the server can be reached: now, and whenever that changes. */
export function onReachability(listener: (reachable: boolean) => unknown) {
  reachabilityListeners.push(listener);
  listener(reachable);
}

function setReachable(now: boolean) {
  if (now === reachable) return;
  reachable = now;
  for (const listener of reachabilityListeners) listener(now);
}

function sendRead(path: string, headers: Record<string, string>, signal?: AbortSignal) {
  const asked = window.asked?.[path];
  if (asked) delete window.asked?.[path];
  return asked ?? readReply(fetch(path, { headers, signal }));
}

/**
 * Writes that were sent and never answered: who sends the same again within minutes means the same write. Something on the
 * way that says 502 knows nothing of what the server did.
 */
const unanswered = new Map<string, string>();
const KEY_LIFETIME_MS = 600_000;

async function sendWrite(path: string, { method, headers, body, key, signal }: Options) {
  const { name, header } = idempotencyKeyFor(`${method} ${path} ${body}`, key);
  const done = blockReload('sending');
  const reply = await readReply(fetch(path, { method, body, headers: { ...headers, ...header }, signal })).finally(done);
  if (reply.status < 500) unanswered.delete(name);
  return reply;
}

function idempotencyKeyFor(name: string, key = unanswered.get(name) ?? crypto.randomUUID()) {
  unanswered.set(name, key);
  window.setTimeout(() => unanswered.delete(name), KEY_LIFETIME_MS);
  return { name, header: { 'Idempotency-Key': key } };
}

export interface UploadAnswer {
  ok: boolean;
  status: number;
  // biome-ignore lint/suspicious/noExplicitAny: each caller names the reply it expects
  data: any;
}

/**
 * Sends a form with files and tells how much of it has gone up, from 0 to 1. Every answer resolves; only a broken line
 * ("rede") and an aborted transfer ("cancelado") are errors.
 */
export function enviarArquivoComProgresso(
  url: string,
  form: FormData | Blob,
  onProgress?: (fraction: number) => void,
): Promise<UploadAnswer> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    const { name, header } = idempotencyKeyFor(`POST ${url} ${describe(form)}`);
    request.open('POST', url);
    request.setRequestHeader('Idempotency-Key', header['Idempotency-Key']);
    if (onProgress) {
      request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
        if (lengthComputable && total) onProgress(Math.min(1, loaded / total));
      };
    }
    request.onload = () => {
      if (request.status < 500) unanswered.delete(name);
      resolve({ ok: request.status >= 200 && request.status < 300, status: request.status, data: parse(request.responseText) });
    };
    request.onerror = () => reject(new Error('rede'));
    request.onabort = () => reject(new Error('cancelado'));
    request.onloadend = blockReload('sending');
    request.send(form);
  });
}

const describeFile = (file: Blob) => `${file instanceof File ? `${file.name} ${file.lastModified}` : ''} ${file.type} ${file.size}`;

const describe = (form: FormData | Blob) =>
  form instanceof Blob
    ? describeFile(form)
    : [...form].map(([field, value]) => `${field}=${typeof value === 'string' ? value : describeFile(value)}`).join();

function parse(text: string) {
  try {
    return JSON.parse(text || '{}') ?? {};
  } catch {
    return {}; // an error page of something between us and the server; `status` tells enough
  }
}

/** What the person reads about a failure: the server's own words, or that the line is down. */
export function failureText(error: unknown) {
  if (error instanceof Error && !(error instanceof TypeError)) return error.message;
  console.warn('[vorale]', error); // a mistake in our code looks the same from here
  return 'Sem conexão com a Voralê. Tente de novo.';
}

/** The server's own words about a refusal; `otherwise` where it had none, or could not be reached. */
export const refusalText = (error: unknown, otherwise: string) =>
  error instanceof RequestFailure && error.data?.error ? error.message : otherwise;

/** Tells a failure where there is no better place for it. */
export const showError = (error: unknown) => avisoRapido(failureText(error));
