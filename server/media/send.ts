import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { ReadableStream as WebStream } from 'node:stream/web';
import type { Context } from 'hono';
import { nextPiece } from '../core/pieces';

/** Sends a file, or the part of it that a player asks for. What a file of ours holds never changes, so its name is its version. */
export async function sendFile(c: Context, path: string, mime: string, version = basename(path)) {
  const { size } = await stat(path);
  const tag = `"${version}"`;
  c.header('ETag', tag);
  c.header('Accept-Ranges', 'bytes');
  c.header('Content-Type', mime);
  if (c.req.header('if-none-match') === tag) return c.body(null, 304);
  const part = (c.req.header('if-range') ?? tag) === tag && /^bytes=(?!-$)(\d*)-(\d*)$/.exec(c.req.header('range') ?? '');
  let [start, end] = [0, size - 1];
  if (part) {
    const [, from, to] = part;
    start = from ? Number(from) : Math.max(0, size - Number(to));
    if (from && to) end = Math.min(end, Number(to));
    if (start > end) return c.body(null, 416, { 'Content-Range': `bytes */${size}` });
    c.header('Content-Range', `bytes ${start}-${end}/${size}`);
  }
  c.header('Content-Length', String(end - start + 1));
  return c.body(streamFile(path, start, end), part ? 206 : 200);
}

/** For the body of a reply. In memory, a few hundred whole files would be too many. */
export const streamFile = (path: string, start = 0, end = Number.POSITIVE_INFINITY) =>
  WebStream.from(readChunks(path, start, end)) as ReadableStream;

/** Opens the file with the first chunk: many requests are given up before that, and nobody would close it. */
async function* readChunks(path: string, start: number, end: number) {
  for await (const chunk of createReadStream(path, { start, end })) {
    await nextPiece();
    yield chunk;
  }
}
