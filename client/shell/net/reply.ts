/** Marks a response that the service worker gives because the server cannot be reached. */
export const OFFLINE_HEADER = 'vorale-sem-rede';
/** Marks the requests of the first screen, whose responses the service worker caches for a start without a connection. */
export const PRELOAD_HEADER = 'vorale-primeira-tela';

/** After how many milliseconds the page gives a request up. The service worker does, too: it would keep the connection, of which there are few. */
export const TIMEOUT_HEADER = 'vorale-prazo';

/** The `cache` of every read: while a page loads after going back, the browser would else answer from its cache, however old that is. */
export const ASK_SERVER = 'no-cache';

/** A response, read to its end; `data` is null where it held no JSON. */
export interface Reply {
  status: number;
  /** Whether the server itself gave it, and neither the service worker nor a web server in front that could not reach it. */
  fromServer: boolean;
  /** Between which two values the server's clock is ahead of the device's, in milliseconds; absent where it did not say. */
  ahead?: [number, number];
  // biome-ignore lint/suspicious/noExplicitAny: each caller names the reply it expects
  data: any;
}

/** Whether a web server in front answered with a page of its own, as it does while the server restarts. */
export const isProxyPage = ({ status, headers }: Response) => status >= 502 && !headers.get('content-type')?.includes('json');

export async function readReply(request: Promise<Response>): Promise<Reply> {
  const sentAt = Date.now();
  const response = await request;
  const fromServer = !response.headers.has(OFFLINE_HEADER) && !isProxyPage(response);
  const date = Date.parse(response.headers.get('date') ?? ''); // whole seconds, and a busy server sets the next one late
  const ahead: Reply['ahead'] = fromServer && date ? [date - Date.now(), date + 2000 - sentAt] : undefined;
  const data = await response.json().catch((error) => {
    if (error instanceof SyntaxError) return null;
    throw error; // the connection broke in the middle of the body
  });
  return { status: response.status, fromServer, ahead, data };
}
