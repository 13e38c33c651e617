import { afterCommit } from '../core/write';

/** Long enough for a page that was offline for a while. */
const EVENT_LIFE_MS = 120_000;
const MAX_EVENTS_PER_RECIPIENT = 1000;

export interface QueuedEvent<Event> {
  /** Grows with each event; a poll asks for those after one. */
  seq: number;
  at: number;
  event: Event;
}

interface PollOptions {
  /** How long the answer is held while there is no event. */
  waitMs?: number;
  /** The request's signal: a page that has gone stops waiting. */
  signal?: AbortSignal;
}

/** Follows the clock, so that the cursors which pages hold are still behind it after a restart. */
let lastSeq = Date.now();

/** The queues of every channel, for the job that empties them. */
const allQueues: Map<string, QueuedEvent<unknown>[]>[] = [];

/**
 * A feature's events on their way to pages that poll. A recipient is any key that the feature chooses: an account, or a
 * room and an account. The route that polls decides who may read a key. Events are kept in memory and lost on a restart.
 */
export function createChannel<Event>() {
  const queues = new Map<string, QueuedEvent<Event>[]>();
  const waiters = new Map<string, Set<() => void>>();
  allQueues.push(queues);

  function enqueue(recipient: string, event: Event) {
    const at = Date.now();
    lastSeq = Math.max(lastSeq + 1, at);
    const queue = queues.get(recipient) ?? [];
    queues.set(recipient, queue);
    if (queue.push({ seq: lastSeq, at, event }) > MAX_EVENTS_PER_RECIPIENT) queue.shift();
    for (const wake of waiters.get(recipient) ?? []) wake();
  }

  function eventsAfter(recipient: string, seq: number) {
    const queue = queues.get(recipient) ?? [];
    return queue.slice(queue.findLastIndex((queued) => queued.seq <= seq) + 1);
  }

  function waitForEvent(recipient: string, waitMs: number, signal?: AbortSignal) {
    return new Promise<void>((resolve) => {
      const waiting = waiters.get(recipient) ?? new Set();
      const timer = setTimeout(wake, waitMs);
      waiters.set(recipient, waiting.add(wake));
      signal?.addEventListener('abort', wake);
      function wake() {
        clearTimeout(timer);
        signal?.removeEventListener('abort', wake);
        waiting.delete(wake);
        if (!waiting.size) waiters.delete(recipient);
        resolve();
      }
    });
  }

  return {
    /** Queues an event for every page of a recipient, once the current write has committed. */
    emitEvent: (recipient: string, event: Event) => afterCommit(() => enqueue(recipient, event)),

    /** The events after `cursor` (none: from now on), oldest first, and the cursor for the next poll. */
    async poll(recipient: string, cursor: number | undefined, { waitMs, signal }: PollOptions = {}) {
      const since = cursor ?? lastSeq;
      if (waitMs && !signal?.aborted && !eventsAfter(recipient, since).length) await waitForEvent(recipient, waitMs, signal);
      return { cursor: lastSeq, events: eventsAfter(recipient, since) };
    },
  };
}

/** A job: frees old events, and the queues that are empty then. */
export function dropExpiredEvents() {
  const oldest = Date.now() - EVENT_LIFE_MS;
  for (const queues of allQueues)
    for (const [recipient, queue] of queues) {
      const firstKept = queue.findIndex(({ at }) => at > oldest);
      if (firstKept < 0) queues.delete(recipient);
      else queue.splice(0, firstKept);
    }
}
