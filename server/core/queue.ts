import { disconnected } from './errors';

interface Waiting {
  who: string;
  start: () => void;
}

/**
 * Gives a function that runs expensive work, `max` at a time and one at a time for each person: whoever sends a hundred
 * files waits for them alone. What is aborted while it waits never begins.
 */
export function queue(max: number) {
  const running: string[] = [];
  const waiting: Waiting[] = [];

  function startNext() {
    const index = running.length < max ? waiting.findIndex(({ who }) => !running.includes(who)) : -1;
    const [next] = index < 0 ? [] : waiting.splice(index, 1);
    if (!next) return;
    running.push(next.who);
    next.start();
  }

  return async <T>(who: string, work: () => Promise<T>, signal?: AbortSignal): Promise<T> => {
    await new Promise<void>((start) => {
      waiting.push({ who, start });
      startNext();
    });
    try {
      if (signal?.aborted) throw disconnected();
      return await work();
    } finally {
      running.splice(running.indexOf(who), 1);
      startNext();
    }
  };
}
