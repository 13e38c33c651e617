/** What a reload would interrupt; the worst to lose comes first. */
const ACTIVITIES = ['recording', 'talking', 'sending', 'writing'] as const;
export type Activity = (typeof ACTIVITIES)[number];

const blockers = new Map<symbol, Activity>();

/** Held by every page that records, so that the other tabs know of it. */
const RECORDING_LOCK = 'vorale.recording';

const askFirst = (event: Event) => event.preventDefault();

const stopAsking = () => removeEventListener('beforeunload', askFirst);

/** Frames of ours, such as the studio, which go with the page. */
const framedWindows = () => [...document.querySelectorAll('iframe')].flatMap(({ contentDocument }) => contentDocument?.defaultView ?? []);

/** The browser no longer asks whether the page may go: the person has said so already. */
export function acceptLoss() {
  stopAsking();
  for (const frame of framedWindows()) frame.acceptLoss?.();
}

/**
 * Keeps the page from reloading for a new version, until the returned function is called:
 *
 *     const done = blockReload('recording');
 *     … and when it has ended, however it ended:
 *     done();
 *
 * Text in fields and what `shell/request` sends are noticed without it. It is for recordings, calls, and for what was
 * chosen but not sent yet, such as photos ('writing'). While there is a 'recording', which exists nowhere else, the browser
 * asks before the page goes, however it goes.
 */
export function blockReload(activity: Activity) {
  const token = Symbol(activity);
  blockers.set(token, activity);
  let end = () => {};
  const ended = new Promise<void>((resolve) => (end = resolve));
  if (activity === 'recording') {
    addEventListener('beforeunload', askFirst);
    void navigator.locks?.request(RECORDING_LOCK, { mode: 'shared' }, () => ended);
  }
  return () => {
    blockers.delete(token);
    if (![...blockers.values()].includes('recording')) stopAsking();
    end();
  };
}

/** Whether any tab holds a recording that would be lost with its page. */
export const isAnyTabRecording = async () => !!(await navigator.locks?.query())?.held?.some(({ name }) => name === RECORDING_LOCK);

/** What somebody is in the middle of, if anything. */
export function reloadBlocker(): Activity | undefined {
  const activities = new Set(blockers.values());
  if ([...document.querySelectorAll<HTMLInputElement>('[data-typed]')].some(holdsText)) activities.add('writing');
  for (const frame of framedWindows()) {
    const activity = frame.busyWith?.();
    if (activity) activities.add(activity);
  }
  return ACTIVITIES.find((activity) => activities.has(activity));
}

/** A draft survives a reload, but nobody wants one in the middle of a word. */
const holdsText = (field: HTMLInputElement) =>
  field.value !== field.defaultValue && (!('draft' in field.dataset) || field === document.activeElement);

if (globalThis.window) {
  // For scripts of another build, which bring a copy of this file that knows nothing, and for the page around a frame.
  window.busyWith ??= reloadBlocker;
  window.acceptLoss ??= acceptLoss;
  addEventListener('input', ({ target }) => {
    if (target instanceof HTMLElement) target.dataset.typed = '';
  });
}
