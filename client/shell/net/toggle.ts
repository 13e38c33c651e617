import { post } from '../request';

interface Toggle<State, Reply> {
  /** Each POST to it switches the thing on or off. */
  path: string;
  body?: object;
  /** Names the thing, where `path` and `body` together do not: the votes in one poll differ in their body. */
  subject?: string;
  /** What the screen shows before and after this tap. */
  from: State;
  to: State;
  draw(state: State): void;
  /** The state according to the server's reply; `to` if left out. */
  confirmed?(reply: Reply): State;
}

/** The taps on one thing that the server has not answered yet. */
interface Queue {
  /** What the server is known to have. */
  stored: unknown;
  last: Promise<unknown>;
}

const queues = new Map<string, Queue>();

/** For each thing, its latest request until that has succeeded. */
const unconfirmed = new Map<string, { wish: string; key: string }>();

/**
 * Each tap has a key of its own, or two equal writes would count as one double tap. Only one that repeats a failed tap keeps
 * that key: the server may have acted on it, and would switch back.
 */
function idempotencyKey(name: string, wish: string) {
  const failed = unconfirmed.get(name);
  const key = failed?.wish === wish ? failed.key : crypto.randomUUID();
  unconfirmed.set(name, { wish, key });
  return key;
}

/**
 * An optimistic toggle (like, save, follow): draws `to` at once and asks the server after. Quick taps on one thing are sent in
 * order, and only the last one draws the result. If that one fails, what the server has is drawn and the error is thrown.
 */
export async function sendToggle<State, Reply = unknown>({ path, body, subject, from, to, draw, confirmed }: Toggle<State, Reply>) {
  const name = subject ?? `${path} ${JSON.stringify(body)}`;
  const queue = queues.get(name) ?? { stored: from, last: Promise.resolve() };
  queues.set(name, queue);
  draw(to);
  const request = queue.last.then(async () => {
    const reply = await post<Reply>(path, body, { key: idempotencyKey(name, JSON.stringify(to)) });
    unconfirmed.delete(name);
    queue.stored = confirmed ? confirmed(reply) : to;
  });
  const settled = request.catch(() => {}); // the next tap is sent either way
  queue.last = settled;
  await settled;
  if (queue.last !== settled) return;
  queues.delete(name);
  draw(queue.stored as State);
  await request;
}
