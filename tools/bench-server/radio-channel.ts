import { setTimeout } from 'node:timers/promises';

const LISTENERS = 1000;
const ROUND_MS = 15_000;
const POLL_MS = 1200;
const TURN_S = 5;

interface Server {
  port: number;
  cookies: string[];
  usage(): Promise<{ cpuMs: number }>;
}

/**
 * How much of a processor the server needs for one channel of the radio with a thousand listeners, in percent. Each second one
 * of them goes and comes back, and every five seconds somebody else speaks.
 */
export async function measureRadioChannel({ port, cookies, usage }: Server) {
  const listeners = cookies.slice(0, LISTENERS);
  async function ask(cookie: string, path: string, body?: object): Promise<{ seq: number; eventos: unknown[] }> {
    const sent = body && { method: 'POST', body: JSON.stringify(body) };
    const reply = await fetch(`http://127.0.0.1:${port}/api/radio/${path}`, { ...sent, headers: { cookie } }).catch(() => undefined);
    if (!reply || reply.status === 408) return ask(cookie, path, body); // the server closes idle connections, also when it is late
    if (!reply.ok) throw new Error(`The radio answered ${reply.status}.`);
    return reply.status === 204 ? { seq: 0, eventos: [] } : reply.json();
  }
  const signal = (cookie = '', acao: string) => ask(cookie, 'sinal', { acao, canal: 'br' });
  for (const cookie of listeners) await signal(cookie, 'entrar');

  let isOver = false;
  const pages = listeners.map(async (cookie) => {
    await setTimeout(Math.random() * POLL_MS);
    for (let seq = 0; !isOver; ) {
      const began = performance.now();
      const { seq: next, eventos } = await ask(cookie, `poll?desde=${seq}`);
      seq = next;
      if (!eventos.length) await setTimeout(Math.max(0, began + POLL_MS - performance.now()));
    }
  });
  await setTimeout(ROUND_MS / 3); // the thousand arrivals are told first

  const [before, began] = [await usage(), performance.now()];
  for (let second = 0; performance.now() < began + ROUND_MS; second++) {
    const speaker = listeners[Math.floor(second / TURN_S)];
    if (second % TURN_S === 0) await signal(speaker, 'pedir');
    if (second % TURN_S === TURN_S - 1) await signal(speaker, 'soltar');
    const moving = listeners.at(-1 - second);
    await signal(moving, 'sair');
    await setTimeout(500);
    await signal(moving, 'entrar');
    await setTimeout(500);
  }
  const percent = (((await usage()).cpuMs - before.cpuMs) / (performance.now() - began)) * 100;
  isOver = true;
  await Promise.all(pages);
  return percent;
}
