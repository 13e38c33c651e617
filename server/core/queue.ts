import { disconnected } from './errors';
import { placeOf } from './limits';

interface Waiting {
  who: string;
  place: string;
  start: () => void;
}

/**
 * Gives a function that runs expensive work, `max` at a time and one at a time for each place: whoever sends a hundred
 * files waits for them alone. What is aborted while it waits never begins.
 */
export function queue(max: number) {
  const running: string[] = [];
  let waiting: Waiting[] = [];

  function startNext() {
    const index = running.length < max ? waiting.findIndex(({ place }) => !running.includes(place)) : -1;
    const next = waiting[index];
    if (!next) return;
    running.push(next.place);
    const closeness = ({ who, place }: Waiting) => Number(place === next.place) + Number(who === next.who);
    waiting = waiting.filter((one) => one !== next).sort((one, other) => closeness(one) - closeness(other)); // now it is the others' turn
    next.start();
  }

  return async <T>(who: string, work: () => Promise<T>, signal?: AbortSignal): Promise<T> => {
    const place = placeOf(who);
    await new Promise<void>((start) => {
      waiting.push({ who, place, start });
      startNext();
    });
    try {
      if (signal?.aborted) throw disconnected();
      return await work();
    } finally {
      running.splice(running.indexOf(place), 1);
      startNext();
    }
  };
}
