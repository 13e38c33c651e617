import { api } from '../request';

/** Taps on one thing that the server has not answered yet. */
interface Series {
  /** What the server is known to have. */
  kept: unknown;
  taps: number;
  line: Promise<unknown>;
}

const series = new Map<string, Series>();

interface Outcome<State, Reply> {
  /** The server's answer; null where it refused or was out of reach. */
  reply: (Reply & { unauthorized?: true }) | null;
  /** What the server has, for whoever must go back to it. */
  kept: State;
}

/**
 * Sends a tap on something that each tap turns on or off: `before` and `after` are what the person sees. Taps on the same
 * thing go one after another, and only the last one's outcome counts; for all others there is none.
 */
export async function sendToggle<State, Reply>(path: string, body: object | null, before: State, after: State) {
  const sent = body ? JSON.stringify(body) : undefined;
  const name = `${path} ${sent}`;
  const mine = series.get(name) ?? { kept: before, taps: 0, line: Promise.resolve() };
  series.set(name, mine);
  const tap = ++mine.taps;
  const answer = mine.line.then(() => api<Reply>(path, { method: 'POST', body: sent, key: crypto.randomUUID() }).catch(() => null));
  mine.line = answer;
  const reply = await answer;
  if (reply && !reply.unauthorized) mine.kept = after;
  if (tap < mine.taps) return;
  series.delete(name);
  return { reply, kept: mine.kept } as Outcome<State, Reply>;
}
