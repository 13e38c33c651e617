import { isAbort, onReachability } from '../request';

interface PollOptions {
  /** The pause between the end of one run and the start of the next. A function is asked after each run. */
  everyMs: number | (() => number);
  /** Ends the poll. Without one it lasts as long as the page. */
  signal?: AbortSignal;
  /** False waits one interval before the first run. */
  immediate?: boolean;
  /** Goes on while the tab is hidden; otherwise it rests until the tab is back. */
  whileHidden?: boolean;
}

/** What each active poll does when the tab or the network is back. */
const catchUps = new Set<() => void>();

function catchUpAll() {
  for (const catchUp of catchUps) catchUp();
}

document.addEventListener('visibilitychange', () => document.hidden || catchUpAll());
addEventListener('online', catchUpAll);

/** Where one address fails and the others answer, the line seems to be back after each of them: every page would ask without a pause. */
const CATCH_UP_PAUSE_MS = 5000;
let caughtUpAt = -CATCH_UP_PAUSE_MS;
let nextCatchUp = 0;

onReachability((reachable) => {
  if (!reachable || nextCatchUp || !catchUps.size) return;
  const pause = caughtUpAt + CATCH_UP_PAUSE_MS - performance.now();
  nextCatchUp = window.setTimeout(() => {
    nextCatchUp = 0;
    caughtUpAt = performance.now();
    catchUpAll();
  }, pause);
});

/**
 * Runs `task` again and again, never twice at once, and at once when the tab or the network is back. A run that fails does
 * not end it. Returns a function that runs the task now, or once more after the run under way, and resolves when that is done.
 */
export function poll(task: () => unknown, { everyMs, signal, immediate = true, whileHidden = false }: PollOptions) {
  let timer = 0;
  let running: Promise<void> | undefined;
  let queued: Promise<void> | undefined;

  async function runTask() {
    try {
      await task();
    } catch (error) {
      if (!isAbort(error)) console.warn('[vorale]', error);
    }
  }

  function runNow(): Promise<void> {
    if (signal?.aborted) return Promise.resolve();
    if (running) {
      queued ??= running.then(() => {
        queued = undefined;
        return runNow();
      });
      return queued;
    }
    window.clearTimeout(timer);
    running = runTask().then(() => {
      running = undefined;
      schedule();
    });
    return running;
  }

  function runIfDue() {
    if (whileHidden || !document.hidden) void runNow();
  }

  function schedule() {
    if (!signal?.aborted) timer = window.setTimeout(runIfDue, typeof everyMs === 'number' ? everyMs : everyMs());
  }

  if (signal?.aborted) return runNow;
  catchUps.add(runIfDue);
  signal?.addEventListener('abort', () => {
    window.clearTimeout(timer);
    catchUps.delete(runIfDue);
  });
  if (immediate) void runNow();
  else schedule();
  return runNow;
}
