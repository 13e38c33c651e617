import { $ } from '../../shell/dom/query';
import { viewer } from './frame';
import { stories } from './state';

/** What keeps a story from going on. */
type Reason = 'finger' | 'button' | 'sheet' | 'tab';
const held = new Set<Reason>();

/** Fills the bar over `ms`, and moves on when it is full. */
export function startProgress(ms: number, next: () => void) {
  stopProgress();
  const timer = $('#sv-progress-bar', viewer)?.animate({ scale: ['0 1', '1 1'] }, { duration: ms, fill: 'forwards' });
  if (!timer) return;
  stories.timer = timer;
  timer.onfinish = next;
  if (held.size) timer.pause();
}

export function stopProgress() {
  stories.timer?.cancel();
  stories.timer = undefined;
}

/** Lets the story on screen stand still for a reason, or no longer. What plays stands with it. */
export function hold(reason: Reason, on: boolean) {
  if (on) held.add(reason);
  else held.delete(reason);
  const video = $<HTMLVideoElement>('video', viewer);
  if (held.size) {
    stories.timer?.pause();
    video?.pause();
  } else {
    stories.timer?.play();
    video?.play().catch(() => {}); // some phones save power that way: the bar goes on without it
  }
}

export const isHeld = () => held.size > 0;

/** The story waits under the dialog that was just opened over it. */
export function waitUnder() {
  const over = [...document.querySelectorAll<HTMLDialogElement>('dialog[open]')].find((dialog) => dialog !== viewer);
  if (!over) return;
  hold('sheet', true);
  over.addEventListener('close', () => hold('sheet', false), { once: true });
}
