/** What a fresh page would take from somebody; the worst to lose comes first. */
const ACTIVITIES = ['talking', 'recording', 'sending', 'writing'] as const;
export type Activity = (typeof ACTIVITIES)[number];

const held = new Map<symbol, Activity>();

/**
 * Keeps the page from starting afresh for a new version, until the function that comes back is called:
 *
 *     const done = holdOn('recording');
 *     … and when it has ended, however it ended:
 *     done();
 *
 * Text in fields and what `shell/request` sends are noticed without it. It is for recordings, calls, and for what was
 * chosen but not sent yet, such as photos ('writing').
 */
export function blockReload(work: Activity) {
  const mine = Symbol(work);
  held.set(mine, work);
  return () => void held.delete(mine);
}

/** What somebody is in the middle of, if anything. */
export function reloadBlocker(): Activity | undefined {
  const works = new Set(held.values());
  if ([...document.querySelectorAll<HTMLInputElement>('[data-typed]')].some(holdsText)) works.add('writing');
  return ACTIVITIES.find((work) => works.has(work));
}

/** A draft survives a fresh page, but nobody wants one in the middle of a word. */
const holdsText = (field: HTMLInputElement) =>
  field.value !== field.defaultValue && (!('draft' in field.dataset) || field === document.activeElement);

if (globalThis.window) {
  window.busyWith ??= reloadBlocker; // for scripts of another build, which bring a copy of this file that knows nothing
  addEventListener('input', ({ target }) => {
    if (target instanceof HTMLElement) target.dataset.typed = '';
  });
}
