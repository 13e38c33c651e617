import http from 'node:http';
import https from 'node:https';
import { promisify } from 'node:util';
import { brotliDecompress, gunzip, inflate } from 'node:zlib';
import { Refusal } from '../../../core/errors';
import { settings } from '../../../core/settings';

const MAX_REDIRECTS = 5;
const TIMEOUT_MS = 15_000;

/** A reply from an address that a member typed. */
export interface Fetched {
  /** Where the redirects led. */
  url: string;
  status: number;
  headers: http.IncomingHttpHeaders;
  body: Buffer;
}

const decoders = new Map<string | undefined, (body: Buffer, options: { maxOutputLength: number }) => Promise<Buffer>>([
  ['gzip', promisify(gunzip)],
  ['deflate', promisify(inflate)],
  ['br', promisify(brotliDecompress)],
]);

/**
 * Reads an address of the public web, within limits of size and time. Nothing inside this machine's own network can be
 * reached, neither by its name nor by a redirect. Throws a `Refusal` that says what is wrong.
 */
export async function fetchPublic(address: string, headers: Record<string, string> = {}, maxBytes = 5_000_000): Promise<Fetched> {
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  let url = parseAddress(address);
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    const reply = await request(url, headers, maxBytes, signal).catch((error: Error) => {
      if (error instanceof Refusal) throw error;
      throw new Refusal(
        422,
        signal.aborted ? 'Esse endereço demorou demais para responder.' : 'Não conseguimos abrir esse endereço. Confira e tente de novo.',
      );
    });
    if (reply.status < 300 || reply.status > 399 || !reply.headers.location) return { url: url.href, ...reply };
    url = parseAddress(reply.headers.location, url);
  }
  throw new Refusal(422, 'Esse endereço leva de um lugar a outro sem chegar.');
}

/** With or without "https://". */
function parseAddress(address: string, base?: URL) {
  const whole = base || /^[a-z][a-z\d+.-]*:(?!\d)/i.test(address) ? address : `https://${address}`;
  const url = URL.canParse(whole, base?.href) ? new URL(whole, base) : undefined;
  if (!url || !/^https?:$/.test(url.protocol)) throw new Refusal(400, 'Informe um endereço da web, como https://portal.com.br/feed.');
  // Every relative link in the feed would carry them into a post.
  if (url.username || url.password) throw new Refusal(400, 'Tire o usuário e a senha do endereço: aqui só entram feeds públicos.');
  return url;
}

async function request(url: URL, headers: Record<string, string>, maxBytes: number, signal: AbortSignal) {
  const { onlyPublic } = await import('../../../core/public-web');
  const guarded = onlyPublic(url, settings.localFeeds);
  const sent = { 'user-agent': 'Vorale/1.0 (+leitor de feeds)', 'accept-encoding': 'gzip, deflate, br', ...headers };
  const reply = await new Promise<http.IncomingMessage>((resolve, reject) => {
    (url.protocol === 'http:' ? http : https).get(url, { ...guarded, headers: sent, signal }, resolve).on('error', reject);
  });
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of reply) {
    size += chunk.length;
    if (size > maxBytes) throw tooLarge();
    chunks.push(chunk);
  }
  const decode = decoders.get(reply.headers['content-encoding']);
  const body = Buffer.concat(chunks);
  return {
    status: reply.statusCode ?? 0,
    headers: reply.headers,
    body: decode && size ? await decode(body, { maxOutputLength: maxBytes }) : body,
  };
}

const tooLarge = () => new Refusal(413, 'O que está nesse endereço é grande demais.');

const LATIN = /^(iso-8859-1|latin-?1|windows-1252|us-ascii)$/i;
/** Windows-1252 but for six letters that nobody writes here. Node reads that one as Latin-1, which has no quotes and dashes. */
const WINDOWS = 'windows-1254';

/**
 * A document as text, in the first encoding that fits of those that its first bytes, its reply and its own first line name. Many
 * call UTF-8 "ISO-8859-1", so that is believed only where UTF-8 does not fit.
 */
export function decodeText({ headers, body }: Pick<Fetched, 'headers' | 'body'>) {
  const start = body.subarray(0, 1024).toString('latin1');
  const named = [
    /^\xef\xbb\xbf/.test(start) ? 'utf-8' : '',
    /charset=["']?([\w-]+)/i.exec(headers['content-type'] ?? '')?.[1],
    /^\s*<\?xml[^>]*encoding=["']([\w-]+)/i.exec(start)?.[1],
    /<meta[^>]*charset=["']?([\w-]+)/i.exec(start)?.[1],
  ].filter((name) => !!name) as string[];
  for (const name of [...named.filter((one) => !LATIN.test(one)), 'utf-8']) {
    try {
      return new TextDecoder(name, { fatal: true }).decode(body);
    } catch {} // nobody knows it, or the server says "utf-8" of whatever it sends
  }
  const text = new TextDecoder(WINDOWS).decode(body);
  if (named.some((name) => LATIN.test(name))) return text;
  // Some sites put together what they have in both: each element is in one of them.
  const elements = text.split('<');
  const inUtf8 = new TextDecoder('utf-8', { ignoreBOM: true }).decode(body).split('<');
  return inUtf8.map((element, i) => (isMostlyLost(element) ? elements[i] : element)).join('<');
}

/** A summary that ends within a letter has lost only that one. */
const isMostlyLost = (element: string) =>
  element.includes('\ufffd') && element.replace(/[^\ufffd]+/g, '').length > element.replace(/[\0-\x7f\ufffd]+/g, '').length;
