import { onDialogToggle } from '../../../shell/dom/dialogs';
import { $ } from '../../../shell/dom/query';
import { stories } from '../state';
import { viewer } from './dialog';

type PauseReason = 'pointer' | 'button' | 'dialog' | 'tab';
const pauseReasons = new Set<PauseReason>();

/** Fills the bar over `ms`, then calls `onFinish`. */
export function startProgress(ms: number, onFinish: () => void) {
  stopProgress();
  const timer = $('#sv-progress-bar', viewer)?.animate({ scale: ['0 1', '1 1'] }, { duration: ms, fill: 'forwards' });
  if (!timer) return;
  stories.timer = timer;
  timer.onfinish = onFinish;
  if (pauseReasons.size) timer.pause();
}

export function stopProgress() {
  stories.timer?.cancel();
  stories.timer = undefined;
}

/** Adds or removes one reason to pause. The bar and the video run only while there is none. */
export function setPaused(reason: PauseReason, on: boolean) {
  if (on) pauseReasons.add(reason);
  else pauseReasons.delete(reason);
  const video = $<HTMLVideoElement>('video', viewer);
  if (pauseReasons.size) {
    stories.timer?.pause();
    video?.pause();
  } else {
    stories.timer?.play();
    video?.play().catch(() => {}); // a phone in power-saving mode refuses; the bar runs anyway
  }
}

export const isPaused = () => pauseReasons.size > 0;

// Also under what opens by itself, such as an incoming call: the stories would pass unseen and count as viewed.
onDialogToggle(() => viewer.open && setPaused('dialog', !!$('dialog[open]:not(#story-viewer)')));
