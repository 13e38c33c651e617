import { createHash } from 'node:crypto';
import { promisify } from 'node:util';
import { gzip, gzipSync } from 'node:zlib';
import type { MiddlewareHandler } from 'hono';

/** A smaller reply fits into one packet as it is. */
const MIN_COMPRESSED_BYTES = 1024;
/** Anything longer, such as an account's export, is compressed in another thread, and not compared; for the rest that would take longer. */
const MAX_SYNC_BYTES = 256 * 1024;

/** Takes half the time of the usual level, and gives some 5 % more. */
const level = 3;

const compress = (plain: Buffer) => (plain.length > MAX_SYNC_BYTES ? promisify(gzip)(plain, { level }) : gzipSync(plain, { level }));

/**
 * Makes JSON replies small. Pages ask for the same every few seconds, and where nothing has changed a 304 says so; the rest is compressed
 * if that is worth it. Hono's own middleware pipes every reply through a compression stream, which costs several times as much as
 * answering a poll. `Cache-Control: no-transform` spares a reply even the look at it.
 */
export const shrinkJson: MiddlewareHandler = async (c, next) => {
  await next();
  const { status, headers } = c.res;
  if (!headers.get('content-type')?.startsWith('application/json') || headers.get('cache-control')?.includes('no-transform')) return;
  headers.append('Vary', 'Accept-Encoding');

  const plain = Buffer.from(await c.res.arrayBuffer());
  c.res = undefined; // or Hono would turn the new body into a stream, to merge the two
  const isKept = c.req.method === 'GET' && status === 200 && !headers.get('cache-control')?.includes('no-store');
  if (isKept && plain.length <= MAX_SYNC_BYTES) {
    const etag = `W/"${createHash('sha1').update(plain).digest('base64url')}"`;
    headers.set('ETag', etag);
    if (c.req.header('if-none-match') === etag) {
      c.res = new Response(null, { status: 304, headers });
      return;
    }
  }
  const worthIt = plain.length >= MIN_COMPRESSED_BYTES && /\bgzip\b/.test(c.req.header('accept-encoding') ?? '');
  if (worthIt) headers.set('Content-Encoding', 'gzip');
  c.res = new Response(worthIt ? await compress(plain) : plain, { status, headers });
};
