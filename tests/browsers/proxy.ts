import { once } from 'node:events';
import { createServer, request } from 'node:http';
import { text } from 'node:stream/consumers';
import { freePort } from '../support/server';

const ADDRESS = '/watch.js';

/** Stands before a server and puts a script of the test at the start of each of its pages: a driver can only add one later. */
export async function startProxy(server: string, script: string) {
  const port = await freePort();
  const proxy = createServer((incoming, outgoing) => {
    if (incoming.url === ADDRESS) return outgoing.setHeader('content-type', 'text/javascript').end(script);
    const headers = { ...incoming.headers, 'accept-encoding': 'identity' };
    const forwarded = request(server + incoming.url, { method: incoming.method, headers }, async (reply) => {
      if (!reply.headers['content-type']?.startsWith('text/html'))
        return reply.pipe(outgoing.writeHead(reply.statusCode ?? 0, reply.headers));
      const { 'content-length': _, ...kept } = reply.headers;
      const page = (await text(reply)).replace('<head>', `<head><script src="${ADDRESS}"></script>`);
      outgoing.writeHead(reply.statusCode ?? 0, kept).end(page);
    });
    forwarded.on('error', () => outgoing.destroy());
    outgoing.on('close', () => forwarded.destroy());
    incoming.pipe(forwarded);
  });
  await once(proxy.listen(port, '127.0.0.1'), 'listening');
  return `http://localhost:${port}`;
}
