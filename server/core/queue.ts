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
  let waiting: Waiting[] = [];

  function startNext() {
    const index = running.length < max ? waiting.findIndex(({ who }) => !running.includes(who)) : -1;
    const next = waiting[index];
    if (!next) return;
    running.push(next.who);
    const rest = waiting.filter((one) => one !== next);
    const isSame = ({ who }: Waiting) => who === next.who;
    waiting = [...rest.filter((one) => !isSame(one)), ...rest.filter(isSame)]; // now it is the others' turn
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
