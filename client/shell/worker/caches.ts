import { OFFLINE_HEADER } from '../net/reply';

declare const self: ServiceWorkerGlobalScope & {
  /** Written into the worker's file by the build: its stamp, and the addresses of its scripts and styles as pages ask for them. */
  __BUILD_STAMP__?: string;
  __BUILD_FILES__?: string[];
};

const stamp = self.__BUILD_STAMP__ ?? '';
const SHELL_VERSION = /^[\w-]+$/.test(stamp) ? stamp : 'v201';
/** The files and pages of this build, and the answers that are kept for a start without network. */
const SHELL = `vorale-shell-${SHELL_VERSION}`;

const PAGE = '/index.html';
const SHELL_URLS = [
  PAGE,
  ...(self.__BUILD_FILES__ ?? []),
  `/icons.svg?v=${SHELL_VERSION}`,
  '/manifest.webmanifest',
  '/favicon.svg',
  '/icon-192.png',
  '/icon-512.png',
  '/apple-touch-icon.png',
  '/fonts/pjs-latin.woff2',
  '/fonts/fraunces-latin.woff2',
  '/sons/toque.wav',
  '/sons/chamando.wav',
  '/sons/atendeu.wav',
  '/sons/desligou.wav',
  '/sons/trazi-servico.wav',
];

/** A ticket and the list at the door have to open where there is no network, whatever was asked along with them. */
const GUARDAR_API = [/^\/api\/tickets\/[\w-]{6,20}$/, /^\/api\/events\/\d+\/door\/info$/];
const SESSION = '/api/session';
const CITIES = '/api/cities';
const FEED = '/api/feed';

const wholeAddress = ({ url }: Request | Response) => url.slice(location.origin.length);
const pathOf = (address: string) => new URL(address, location.origin).pathname;

/** Fetches this build. A file that is missing stops no other. */
export async function fillShell() {
  const shell = await caches.open(SHELL);
  await Promise.allSettled(
    SHELL_URLS.map(async (address) => {
      const answer = await fetch(address, { cache: 'reload' });
      if (!answer.ok) return;
      if (pathOf(address) !== address) await shell.put(pathOf(address), answer.clone());
      await shell.put(address, answer);
    }),
  );
}

/** Drops older builds. What they kept for bad times stays: nobody reads a ticket again because there is a new version. */
export async function takeOver() {
  const shell = await caches.open(SHELL);
  for (const name of await caches.keys()) {
    if (name === SHELL) continue;
    const old = await caches.open(name);
    for (const request of await old.keys()) {
      const answer = pathOf(request.url).startsWith('/api/') && (await old.match(request));
      if (answer) await shell.put(request, answer);
    }
    await caches.delete(name);
  }
}

/** Keeps a copy, unless the answer is somebody's secret; `alone` in place of all others of the same path. */
async function keep(request: Request, answer: Response, alone = false) {
  if (!answer.ok || answer.headers.get('cache-control')?.includes('no-store')) return;
  const shell = await caches.open(SHELL);
  if (alone) await shell.delete(request, { ignoreSearch: true });
  await shell.put(request, answer);
}

/** Done when it is known whose the answers are that arrive now. */
let known: Promise<unknown> = Promise.resolve();
/** Pages that have their first feed. */
const started = new Set<string>();
/** What was asked for a page that is still on its way, by page and address. */
const early = new Map<string, Promise<Response>>();

/** Asks for what a page will want first, together with the page: on a slow line it stands that much sooner. */
async function askEarly({ resultingClientId, request }: FetchEvent) {
  early.clear();
  const feed = pathOf(request.url) === '/' && (await caches.match(FEED, { ignoreSearch: true }));
  for (const address of [feed && wholeAddress(feed), SESSION, CITIES]) {
    const answer = address && fetch(address);
    if (!answer) continue;
    answer.catch(() => {}); // the page hears of it
    early.set(resultingClientId + address, answer);
  }
}

/** Data comes from the server. Without network there is the last answer, for the few that are kept. */
export async function apiPrimeiro(event: FetchEvent) {
  const { request, clientId } = event;
  const address = wholeAddress(request);
  const path = pathOf(address);
  const anyQuery = GUARDAR_API.some((one) => one.test(path));
  const firstFeed = path === FEED && !started.has(clientId);
  if (firstFeed) started.add(clientId);
  try {
    const asked = early.get(clientId + address) ?? fetch(request);
    early.delete(clientId + address);
    if (address === SESSION) known = asked.then((answer) => noteWho(answer.clone())).catch(() => {});
    const answer = await asked;
    if (anyQuery || firstFeed || address === SESSION || address === CITIES) {
      const copy = answer.clone();
      event.waitUntil(known.then(() => keep(request, copy, firstFeed)));
    }
    return answer;
  } catch {
    const kept = await caches.match(request, { ignoreSearch: anyQuery });
    return kept
      ? new Response(kept.body, { headers: { 'Content-Type': 'application/json', [OFFLINE_HEADER]: '1' } })
      : Response.json({ error: 'Sem conexão.' }, { status: 503, headers: { 'Cache-Control': 'no-store', [OFFLINE_HEADER]: '1' } });
  }
}

/** Nothing of somebody who has signed out stays on the device: no answer, no address, no notice. */
async function noteWho(answer: Response) {
  const shell = await caches.open(SHELL);
  const before = await (await shell.match(SESSION))?.json();
  if (!answer.ok || !before?.user || before.user.sub === (await answer.json()).user?.sub) return;
  const files = SHELL_URLS.flatMap((address) => [address, pathOf(address)]);
  for (const request of await shell.keys()) if (!files.includes(wholeAddress(request))) await shell.delete(request);
  for (const notice of await self.registration.getNotifications()) notice.close();
}

/** Pages come from the server, so that a new build shows at once. Without network every address has the main page. */
export async function paginaPrimeiro(event: FetchEvent) {
  const { request } = event;
  event.waitUntil(askEarly(event));
  try {
    const answer = await fetch(request);
    event.waitUntil(keep(request, answer.clone()));
    return answer;
  } catch {
    const shell = await caches.open(SHELL);
    return (
      (await caches.match(request, { ignoreSearch: true })) ??
      (await shell.match(PAGE)) ??
      (await caches.match(PAGE)) ??
      new Response('Sem conexão com a internet.', {
        status: 504,
        headers: { 'Content-Type': 'text/plain; charset=utf-8', 'Cache-Control': 'no-store' },
      })
    );
  }
}

/** Files come from this device. One with a stamp is never answered by another build's. */
export async function arquivoPrimeiro(event: FetchEvent) {
  const { request } = event;
  const shell = await caches.open(SHELL);
  const stamped = new URL(request.url).searchParams.has('v');
  const kept = (await shell.match(request)) ?? (stamped ? undefined : await shell.match(request, { ignoreSearch: true }));
  if (kept) return kept;
  try {
    const answer = await fetch(request);
    event.waitUntil(keep(request, answer.clone()));
    return answer;
  } catch {
    return semRede(request);
  }
}

/** What stays on the device by itself is the browser's matter: pictures come with a long life. */
export const midia = ({ request }: FetchEvent) => fetch(request).catch(() => semRede(request));

function semRede({ destination }: Request) {
  const headers = { 'Cache-Control': 'no-store' };
  return destination === 'image'
    ? new Response(SVG_VAZIO, { headers: { ...headers, 'Content-Type': 'image/svg+xml' } })
    : new Response(null, { status: 504, statusText: 'Sem conexão', headers });
}

const SVG_VAZIO = '<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>';
