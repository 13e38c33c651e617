import { Agent, request } from 'node:http';
import { setTimeout } from 'node:timers/promises';
import { measureRadioChannel } from './radio-channel';
import { startTown } from './server';
import type { Call } from './town';

/**
 * What the common calls cost in a small town and in one a hundred times as large. Each feature adds its rows and its calls in
 * features/<its name>.ts. `npm run bench:server -- feed` measures only the calls with that word in their name.
 */
/** The few people of the staff may ask for sums over the whole town, but not wait for them. */
const TARGETS = { ratio: 2, staffMs: 300, megabytes: 250, pollMs: 100, radioPercent: 80 };
const ACTIVE_PAGES = 500;
const ACTIVE_MS = 15_000;
const POLL_PATH = '/api/voz/poll';
const ROUNDS = 5;
const CALLS_PER_ROUND = 40;

const only = process.argv[2] ?? '';

type Server = Awaited<ReturnType<typeof startMeasured>>;

const small = await startMeasured(1);
const large = await startMeasured(100);
let missed = false;

console.log(`${'processor ms for a call'.padEnd(44)}   small   large   ratio`);
for (const [index, call] of small.calls.entries()) {
  if (!call.name.includes(only)) continue;
  // In turns, and the cheapest round of each: the first ones include compiling, and any may include a collection.
  let [inSmall, inLarge] = [Infinity, Infinity];
  for (let round = 0; round < ROUNDS; round++) {
    inSmall = Math.min(inSmall, await measureRound(small, call));
    inLarge = Math.min(inLarge, await measureRound(large, large.calls[index] as Call));
  }
  const ratio = inLarge / inSmall;
  const reached = call.name.startsWith('admin: ') ? inLarge <= TARGETS.staffMs : ratio <= TARGETS.ratio;
  printRow(call.name, [inSmall, inLarge, ratio], reached);
}
printRow('start, s', [small.startSeconds, large.startSeconds]);
if (!only) {
  const polls = [await measurePoll(small), await measurePoll(large)];
  printRow(`call poll with ${ACTIVE_PAGES} pages, 95th percentile, ms`, polls, Math.max(...polls) <= TARGETS.pollMs);
}
const memory = [(await small.usage()).megabytes, (await large.usage()).megabytes];
printRow('memory at the end, MB', memory, Math.max(...memory) <= TARGETS.megabytes);
if (!only || only === 'radio') {
  const percent = await measureRadioChannel(large);
  printRow('radio: a channel of 1,000, % of a processor', [percent], percent <= TARGETS.radioPercent);
}
process.exit(missed ? 1 : 0);

function printRow(name: string, figures: number[], reached = true) {
  missed ||= !reached;
  console.log(name.padEnd(44) + figures.map((figure) => figure.toFixed(2).padStart(8)).join('') + (reached ? '' : '  over the target'));
}

async function startMeasured(scale: number) {
  // On the clock of probe.mjs every debate would be over at once.
  const limits = { POSTS_PER_DAY: '1000000', DEBATE_IDLE_S: '30000000' };
  const town = await startTown(scale, './tools/bench-server/probe.mjs', limits);
  // The server closes a connection that has been idle for 5 s.
  const agent = new Agent({ keepAlive: true, timeout: 4000 });
  return { ...town, agent, usage: () => town.ask<{ cpuMs: number; megabytes: number }>('usage') };
}

function send({ port, agent }: Server, { name, path, body, guest }: Call, cookie = '') {
  const headers = {
    'accept-encoding': 'gzip',
    ...(!guest && { cookie }),
    ...(body && { 'content-type': 'application/json', 'idempotency-key': crypto.randomUUID() }),
  };
  return new Promise((resolve, reject) => {
    const sent = request({ host: '127.0.0.1', port, agent, path, headers, method: body ? 'POST' : 'GET' }, (reply) => {
      if ((reply.statusCode ?? 0) >= 300) reject(new Error(`${name}: ${path} answered ${reply.statusCode}.`));
      reply.resume().on('end', resolve);
    });
    sent.on('error', reject).end(body && JSON.stringify(body));
  });
}

async function measureRound(server: Server, call: Call) {
  const before = await server.usage();
  for (let i = 0; i < CALLS_PER_ROUND; i++) await send(server, call, server.cookies[call.by ?? 0]);
  return ((await server.usage()).cpuMs - before.cpuMs) / CALLS_PER_ROUND;
}

/** Every page repeats what an open page repeats. Gives the 95th percentile of the time that the call poll takes meanwhile. */
async function measurePoll(server: Server) {
  const end = performance.now() + ACTIVE_MS;
  const times: number[] = [];
  async function repeat(call: Call, everyMs: number, page: number) {
    for (let due = performance.now() + Math.random() * everyMs; due < end; due += everyMs) {
      await setTimeout(Math.max(0, due - performance.now()));
      const began = performance.now();
      await send(server, call, server.cookies[page % server.cookies.length]);
      if (call.path.startsWith(POLL_PATH)) times.push(performance.now() - began);
    }
  }
  const pages = Array.from({ length: ACTIVE_PAGES }, (_, page) => page);
  await Promise.all(server.calls.flatMap((call) => pages.map((page) => call.everyMs && repeat(call, call.everyMs, page))));
  return times.sort((a, b) => a - b)[Math.floor(times.length * 0.95)] ?? Number.NaN;
}
