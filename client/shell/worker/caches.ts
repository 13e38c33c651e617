import { UNSENT_FILES } from '../device/unsent-files';
import { isProxyPage, OFFLINE_HEADER, PRELOAD_HEADER, TIMEOUT_HEADER } from '../net/reply';

declare const self: ServiceWorkerGlobalScope & {
  /** Written into the worker's file by the build: its stamp, and the addresses of its files as pages ask for them. */
  __BUILD_STAMP__?: string;
  __BUILD_FILES__?: { first: string[]; later: string[] };
};

const stamp = self.__BUILD_STAMP__ ?? '';
const SHELL_VERSION = /^[\w-]+$/.test(stamp) ? stamp : 'v201';
/** The files and pages of this build, and the API responses that are kept for a start without network. */
const SHELL = `vorale-shell-${SHELL_VERSION}`;

const PAGE = '/index.html';
/** What every start needs. */
const FIRST_URLS = [
  PAGE,
  ...(self.__BUILD_FILES__?.first ?? []),
  `/icons.svg?v=${SHELL_VERSION}`,
  '/manifest.webmanifest',
  '/favicon.svg',
  '/icon-192.png',
  '/fonts/pjs-latin.woff2',
  '/fonts/fraunces-latin.woff2',
];
const SHELL_URLS = [...FIRST_URLS, ...(self.__BUILD_FILES__?.later ?? []), '/icon-512.png', '/apple-touch-icon.png'];

/** A ticket and the list at the door have to open where there is no network, whatever was asked along with them. */
const GUARDAR_API = [/^\/api\/tickets\/[\w-]{6,20}$/, /^\/api\/events\/\d+\/door\/info$/];
/** Their pages. */
const TICKET_PAGE = /^\/(ingresso|portaria)\//;
const SESSION = '/api/session';
const CITIES = '/api/cities';
const FEED = '/api/feed';

const wholeAddress = ({ url }: Request | Response) => url.slice(location.origin.length);
const pathOf = (address: string) => new URL(address, location.origin).pathname;

/** What some browsers say of the device and of its connection. */
interface DeviceHints {
  userAgentData?: { mobile: boolean };
  connection?: { type?: string; saveData?: boolean };
}

/** Whether a download may cost the person something: on a phone that does not say that it is on Wi-Fi. */
function isMetered() {
  const { userAgentData, userAgent, connection }: WorkerNavigator & DeviceHints = navigator;
  return connection?.saveData || ((userAgentData?.mobile ?? /Mobi/.test(userAgent)) && connection?.type !== 'wifi');
}

/** Whether a ticket or a door is kept on this device. */
async function holdsTicket() {
  const kept = await Promise.all((await caches.keys()).map(async (name) => (await caches.open(name)).keys()));
  return kept.flat().some(({ url }) => GUARDAR_API.some((pattern) => pattern.test(pathOf(url))));
}

/**
 * Caches this build; on mobile data only its first screen, and the rest as it is read. But a ticket that was read with an older
 * build has to open with this one, too, perhaps without network. A file that is missing stops no other.
 */
export async function precache() {
  const shell = await caches.open(SHELL);
  const addresses = isMetered() && !(await holdsTicket()) ? FIRST_URLS : SHELL_URLS;
  await Promise.allSettled(
    addresses.map(async (address) => {
      // The page or an earlier build may have fetched it already. What has no stamp is compared with the server's.
      const response = await fetch(address, { cache: /^\/chunks\/|\?v=/.test(address) ? 'default' : 'no-cache' });
      if (!response.ok) return;
      if (pathOf(address) !== address) await shell.put(pathOf(address), response.clone());
      await shell.put(address, response);
    }),
  );
}

/** Deletes the caches of older builds. Their API responses are carried over: a ticket must still open offline after an update. */
export async function dropOldCaches() {
  const shell = await caches.open(SHELL);
  for (const name of await caches.keys()) {
    if (name === SHELL || name === UNSENT_FILES) continue;
    const old = await caches.open(name);
    for (const request of await old.keys()) {
      const response = pathOf(request.url).startsWith('/api/') && (await old.match(request));
      if (response) await shell.put(request, response);
    }
    await caches.delete(name);
  }
}

/** Caches a response unless it forbids that; `exclusive` replaces all others of the same path. */
async function store(request: Request, response: Response, exclusive = false) {
  if (!response.ok || response.headers.get('cache-control')?.includes('no-store')) return;
  const shell = await caches.open(SHELL);
  if (exclusive) await shell.delete(request, { ignoreSearch: true });
  await shell.put(request, response);
}

/** Settles when it is known which account the responses that arrive now belong to. */
let accountChecked: Promise<unknown> = Promise.resolve();
/** Requests made for a page that is still loading, by client and address. */
const prefetched = new Map<string, Promise<Response>>();

/** Requests what a page will want first, together with the page: on a slow connection it stands that much sooner. */
async function prefetchFirstScreen({ resultingClientId, request }: FetchEvent) {
  prefetched.clear();
  const feed = pathOf(request.url) === '/' && (await caches.match(FEED, { ignoreSearch: true }));
  for (const address of [feed && wholeAddress(feed), SESSION, CITIES]) {
    const response = address && fetch(address);
    if (!response) continue;
    response.catch(() => {}); // `apiPrimeiro` handles it
    prefetched.set(resultingClientId + address, response);
  }
}

/** In front of a full venue a phone is connected, and its requests neither arrive nor fail. */
const SILENCE_MS = 3000;
/** How long the next request waits for the network where there is a copy: hardly at all while the last one had no answer. */
let patienceMs = SILENCE_MS;

/** The network's response, or the copy once the network has said nothing for a while. A late response is stored all the same. */
function networkOrCopy(event: FetchEvent, network: Promise<Response>, findCopy: () => Promise<Response | undefined>) {
  const settled = network.then(
    () => (patienceMs = SILENCE_MS),
    () => {},
  );
  event.waitUntil(settled);
  const copy = new Promise<Response>((resolve) => {
    const timer = setTimeout(async () => {
      const found = await findCopy();
      if (!found) return;
      patienceMs = SILENCE_MS / 10;
      resolve(found);
    }, patienceMs);
    void settled.then(() => clearTimeout(timer));
  });
  return Promise.race([network, copy]);
}

/** Data comes from the server. Without a connection there is the last response, for the few that are cached. */
export async function apiPrimeiro(event: FetchEvent) {
  const { request } = event;
  const anyQuery = GUARDAR_API.some((pattern) => pattern.test(pathOf(request.url)));
  const headers = { 'Content-Type': 'application/json; charset=utf-8', 'Cache-Control': 'no-store' };
  // Without its "Date": pages set their clock by that of a response.
  const findCopy = async () => {
    const copy = await caches.match(request, { ignoreSearch: anyQuery });
    return copy && new Response(copy.body, { headers });
  };
  const network = fetchData(event, anyQuery);
  try {
    return await (anyQuery ? networkOrCopy(event, network, findCopy) : network);
  } catch {
    const answer = (await findCopy()) ?? Response.json({ error: 'Sem conexão.' }, { status: 503, headers });
    answer.headers.set(OFFLINE_HEADER, '1');
    return answer;
  }
}

async function fetchData(event: FetchEvent, isTicket: boolean) {
  const { request, clientId } = event;
  const address = wholeAddress(request);
  const firstScreen = request.headers.has(PRELOAD_HEADER);
  const timeoutMs = Number(request.headers.get(TIMEOUT_HEADER));
  const signal = timeoutMs ? AbortSignal.any([request.signal, AbortSignal.timeout(timeoutMs)]) : request.signal;
  const pending = prefetched.get(clientId + address) ?? fetch(request, { signal });
  prefetched.delete(clientId + address);
  if (pathOf(address) === SESSION) accountChecked = pending.then((response) => purgeIfAccountChanged(response.clone())).catch(() => {});
  const response = await pending;
  // To a member that is a lost connection, not a sign-out.
  if (isProxyPage(response)) throw new TypeError('A proxy answered');
  if (isTicket || firstScreen || address === SESSION || address === CITIES) {
    const copy = response.clone();
    event.waitUntil(accountChecked.then(() => store(request, copy, firstScreen)));
  }
  return response;
}

/** Nothing of somebody who has signed out stays on the device: no response, no address, no notification. */
async function purgeIfAccountChanged(response: Response) {
  const shell = await caches.open(SHELL);
  const before = await (await shell.match(SESSION))?.json();
  if (!response.ok || !before?.user || before.user.sub === (await response.json()).user?.sub) return;
  const files = SHELL_URLS.flatMap((address) => [address, pathOf(address)]);
  for (const request of await shell.keys()) if (!files.includes(wholeAddress(request))) await shell.delete(request);
  for (const notification of await self.registration.getNotifications()) notification.close();
}

async function fetchAndStore(event: FetchEvent) {
  const response = await fetch(event.request);
  event.waitUntil(store(event.request, response.clone()));
  return response;
}

/** Pages come from the server, so that a new build shows at once. Without network every address has the main page. */
export async function paginaPrimeiro(event: FetchEvent) {
  const { request } = event;
  event.waitUntil(prefetchFirstScreen(event));
  const findCopy = () => caches.match(request, { ignoreSearch: true });
  const findPage = async () => (await findCopy()) ?? (await (await caches.open(SHELL)).match(PAGE)) ?? (await caches.match(PAGE));
  try {
    // What is slow may also be a download or a document of its own.
    return await networkOrCopy(event, fetchAndStore(event), TICKET_PAGE.test(pathOf(request.url)) ? findPage : findCopy);
  } catch {
    return (
      (await findPage()) ??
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
  const cached = (await shell.match(request)) ?? (stamped ? undefined : await shell.match(request, { ignoreSearch: true }));
  if (cached) return cached;
  try {
    return await fetchAndStore(event);
  } catch {
    return semRede(request);
  }
}

/** Media are left to the browser's HTTP cache: they come with a long lifetime. */
export const midia = ({ request }: FetchEvent) => fetch(request).catch(() => semRede(request));

function semRede({ destination }: Request) {
  const headers = { 'Cache-Control': 'no-store' };
  return destination === 'image'
    ? new Response(SVG_VAZIO, { headers: { ...headers, 'Content-Type': 'image/svg+xml' } })
    : new Response(null, { status: 504, statusText: 'Sem conexão', headers });
}

const SVG_VAZIO = '<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>';
