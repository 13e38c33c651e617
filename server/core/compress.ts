import { promisify } from 'node:util';
import { gzip, gzipSync } from 'node:zlib';
import type { MiddlewareHandler } from 'hono';

/** A smaller reply fits into one packet as it is. */
const MIN_COMPRESSED_BYTES = 1024;
/** Anything longer, such as an account's export, is compressed in another thread; for the rest that would take longer. */
const MAX_SYNC_BYTES = 256 * 1024;

/** Takes half the time of the usual level, and gives some 5 % more. */
const level = 3;

const compress = (plain: Buffer) => (plain.length > MAX_SYNC_BYTES ? promisify(gzip)(plain, { level }) : gzipSync(plain, { level }));

/**
 * Compresses the JSON replies that are worth it. Hono's own middleware pipes every reply through a compression stream,
 * which costs several times as much as answering a poll. `Cache-Control: no-transform` spares a reply even the look at its size.
 */
export const compressJson: MiddlewareHandler = async (c, next) => {
  await next();
  const { status, headers } = c.res;
  if (!headers.get('content-type')?.startsWith('application/json') || headers.get('cache-control')?.includes('no-transform')) return;
  headers.append('Vary', 'Accept-Encoding');
  if (!/\bgzip\b/.test(c.req.header('accept-encoding') ?? '')) return;

  const plain = Buffer.from(await c.res.arrayBuffer());
  const worthIt = plain.length >= MIN_COMPRESSED_BYTES;
  if (worthIt) headers.set('Content-Encoding', 'gzip');
  const body = worthIt ? await compress(plain) : plain;
  c.res = undefined; // or Hono would turn the new body into a stream, to merge the two
  c.res = new Response(body, { status, headers });
};
