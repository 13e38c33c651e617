import { setMaxListeners } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import { Agent, type IncomingMessage, request } from 'node:http';
import { setTimeout } from 'node:timers/promises';
import sharp from 'sharp';
import { bodyWith, callableRoutes, idFields, VALID_FIELDS } from '../../tests/support/routes';
import { startTown } from '../bench-server/server';
import { buildClient } from '../build';
import type { Answers } from './probe';

/**
 * Which calls hold everybody else up, and by which one person puts much before others. Every route is called a hundred times
 * at once in the large town of bench:server, by a guest and by a new account if they may, and so
 * are the common calls of every feature, which the town's oldest member makes. Meanwhile another member waits for an answer.
 * `npm run bench:strangers -- /api/market` measures only the calls with that word in their address.
 */
const AT_ONCE = 100;
const LIMITS = { waitMs: 300, things: 30 };
/** So long at most a call is watched; and so long after the last answer, because some wait for news. */
const WATCHED_MS = 10_000;
const QUIET_MS = 500;

/** Rows that nobody else comes to see, or only as a number, or together with another row that counts. */
const UNSEEN = new Set([
  ...['idempotent_replies', 'showings', 'favourite_listings', 'post_views', 'saved_posts', 'post_likes', 'comment_likes'],
  ...['mutes', 'blocks', 'payments', 'media', 'follows', 'group_members', 'conversation_participants', 'studio_rooms', 'story_views'],
]);

/** Why somebody may put so much before others by a call. */
const REASONS: Record<string, string> = {
  'POST /api/conversations/1/messages': 'what was written without a connection is sent at once when it is back',
  'POST /api/groups/2/messages': 'the same, in a private group',
  'POST /api/users/:id/visit': 'each of a hundred people sees one line more',
  'POST /api/users/:id/follow': 'the same',
  'POST /api/reactions': 'the same',
  'POST /api/comments/:id/react': 'the same',
};

/** What calls that look something up are asked for. Every second one goes without it, because it leaves other lists empty. */
const QUERY = new URLSearchParams({
  ...{ q: 'Rua da Aurora, 325, Boa Vista, Recife', origem: 'Rua da Aurora, 325', destino: 'Rua do Sol, 120', cidade: 'recife-pe' },
  ...{ lat: '-8.05', lng: '-34.88', from: '-8.05,-34.88', to: '-8.03,-34.9' },
});

/** The field in which a route takes a file. */
const FILE_FIELDS: Record<string, string> = {
  'POST /api/upload': 'image',
  'POST /api/stories': 'media',
  'POST /api/vovovo/photos': 'media',
};

interface Sent {
  method: string;
  path: string;
  body?: string | Buffer;
  type?: string | null;
}

interface Attempt {
  name: string;
  who: 'guest' | 'new account' | 'member';
  sent(index: number): Sent;
}

const only = process.argv[2] ?? '';
await buildClient(); // pages are routes, too
// Few rounds of scrypt: each attempt signs up somebody new. The errors are files that the large town only lists.
const town = await startTown(100, './tools/bench-strangers/probe.ts', { TRUST_PROXY: '1', PASSWORD_COST: '10' }, 'ignore');
const ask = <Question extends keyof Answers>(question: Question) => town.ask<Answers[Question]>(question);
const people = await ask('people');
let addresses = 0;
const agent = new Agent({ keepAlive: true, timeout: 4000 }); // the server closes a connection that has been idle for 5 s

const attempts = [...(await routeAttempts()), ...commonAttempts()].filter(({ name }) => name.includes(only));
const slow: string[] = [];
const loud: string[] = [];
let unexplained = false;
for (const attempt of attempts) {
  let { waited, things, answers } = await measure(attempt);
  if (waited > LIMITS.waitMs) waited = Math.min(waited, (await measure(attempt)).waited); // it may have been this machine
  const title = `${attempt.name}, ${attempt.who}`;
  const reason = REASONS[attempt.name];
  if (waited > LIMITS.waitMs) slow.push(`${waited.toFixed().padStart(7)} ms  ${title}`);
  if (things.length) loud.push(`${title}: ${things.join(', ')}${reason ? ` (${reason})` : ''}`);
  unexplained ||= waited > LIMITS.waitMs || (things.length > 0 && !reason);
  if (only || waited > LIMITS.waitMs || things.length)
    console.log(`${waited.toFixed().padStart(7)} ms  ${title}  ${JSON.stringify(answers)}  ${things.join(', ')}`);
}
console.log(`\nAnother member waits over ${LIMITS.waitMs} ms:\n${slow.join('\n') || 'for none'}`);
console.log(`\nMore than ${LIMITS.things} things before others:\n${loud.join('\n') || 'by none'}`);
process.exit(unexplained ? 1 : 0);

async function routeAttempts(): Promise<Attempt[]> {
  const forms = new Map(
    await Promise.all(Object.entries(FILE_FIELDS).map(async ([route, field]) => [route, await formWithPhoto(field)] as const)),
  );
  return callableRoutes(await ask('routes')).flatMap(({ route, access, method, pathWith }) => {
    const bodies = VALID_FIELDS[route] ?? [{}];
    function sent(index: number): Sent {
      const person = people[index % people.length] ?? '';
      const ids = idFields(String(index + 1), person);
      const path = pathWith(String(index + 1), person);
      if (method === 'GET') return { method, path: index % 2 ? `${path}?${QUERY}` : path };
      return { method, path, ...(forms.get(route) ?? { body: bodyWith(ids, bodies[index % bodies.length] ?? {}) }) };
    }
    // Whoever may not call a route is refused before it begins.
    const callers = access === 'anybody' ? (['guest', 'new account'] as const) : access === 'member' ? (['new account'] as const) : [];
    return callers.map((who) => ({ name: `${method} ${decodeURIComponent(pathWith(':id'))}`, who, sent }));
  });
}

async function formWithPhoto(field: string) {
  const photo = await sharp({ create: { width: 1200, height: 900, channels: 3, background: 'teal' } })
    .jpeg()
    .toBuffer();
  const form = new FormData();
  form.append(field, new Blob([new Uint8Array(photo)]), 'foto.jpg');
  const request = new Response(form);
  return { body: Buffer.from(await request.arrayBuffer()), type: request.headers.get('content-type') };
}

function commonAttempts(): Attempt[] {
  // That member also works for the town, and its few staff are no strangers.
  const common = town.calls.filter(({ name }) => !name.startsWith('admin: '));
  return common.map(({ path, body, guest }) => {
    const method = body ? 'POST' : 'GET';
    return {
      name: `${method} ${path}`,
      who: guest ? 'guest' : 'member',
      sent: () => ({ method, path, body: body && JSON.stringify(body) }),
    };
  });
}

/** How long another member waited at most, and what others found more of than they should. */
async function measure({ who, sent }: Attempt) {
  const address = `10.0.${addresses >> 8}.${addresses++ & 255}`;
  const cookie = who === 'new account' ? await signUp(address) : who === 'member' ? town.cookies[0] : undefined;
  const before = await ask('amounts');

  const gaveUp = new AbortController();
  setMaxListeners(AT_ONCE, gaveUp.signal);
  const began = performance.now();
  let open = AT_ONCE;
  let lastAnswer = began;
  const answers: Record<string, number> = {};
  for (let index = 0; index < AT_ONCE; index++) {
    void call(sent(index), { address, cookie, signal: gaveUp.signal }).then((reply) => {
      const status = reply?.statusCode ?? 'none';
      answers[status] = (answers[status] ?? 0) + 1;
      open--;
      lastAnswer = performance.now();
    });
  }
  async function longestWait(path: string) {
    // Not more often: whoever uses much of the thread waits themselves.
    for (let longest = 0; ; await setTimeout(60)) {
      const asked = readClock();
      await call({ method: 'GET', path }, { address: '10.1.0.1', cookie: town.cookies[1] });
      const { now, worked, ready } = readClock();
      longest = Math.max(longest, Math.min(worked - asked.worked, ready - asked.ready));
      if (!open || now - began > WATCHED_MS || (now - asked.now < QUIET_MS / 2 && now - lastAnswer > QUIET_MS)) return longest;
    }
  }
  const waited = Math.max(...(await Promise.all(['/api/session', '/api/feed?city=todas'].map(longestWait))));
  gaveUp.abort();

  const after = await ask('amounts');
  const more = Object.entries(after).map(([name, amount]) => [name, amount - (before[name] ?? 0)] as const);
  const things = more.filter(([name, count]) => count > LIMITS.things && !UNSEEN.has(name)).map(([name, count]) => `${count} ${name}`);
  return { waited, things, answers };
}

/**
 * The time by a clock that other programs on this machine hardly disturb: while somebody waits for an answer, the server works, and
 * this process is not itself waiting for a processor. Only Linux counts both; elsewhere keep the machine quiet.
 */
function readClock() {
  const now = performance.now();
  const [server, own] = [`/proc/${town.pid}/schedstat`, '/proc/self/schedstat'].map((file) =>
    existsSync(file)
      ? readFileSync(file, 'utf8')
          .split(' ')
          .map((nanoseconds) => Number(nanoseconds) / 1e6)
      : undefined,
  );
  return { now, worked: server?.[0] ?? now, ready: now - (own?.[1] ?? 0) };
}

async function signUp(address: string) {
  const email = `${crypto.randomUUID()}@exemplo.com.br`;
  const body = JSON.stringify({ nome: 'Ana', cidade: 'recife-pe', estado: 'pe', email, senha: 'segredo123' });
  const reply = await call({ method: 'POST', path: '/api/auth/register', body }, { address });
  const cookie = reply?.headers['set-cookie']?.[0]?.split(';')[0];
  if (!cookie) throw new Error('Nobody could sign up.');
  return cookie;
}

/** Gives the reply, or nothing if there was none. */
function call({ method, path, body, type = 'application/json' }: Sent, from: { address: string; cookie?: string; signal?: AbortSignal }) {
  const headers = {
    'accept-encoding': 'gzip',
    'x-forwarded-for': from.address,
    ...(from.cookie && { cookie: from.cookie }),
    ...(body && { 'content-type': type ?? '', 'idempotency-key': crypto.randomUUID() }),
  };
  return new Promise<IncomingMessage | undefined>((resolve) => {
    const sent = request({ host: '127.0.0.1', port: town.port, agent, method, path, headers, signal: from.signal }, (reply) => {
      reply.resume().on('close', () => resolve(reply));
    });
    sent.on('error', () => resolve(undefined)).end(body);
  });
}
