import { fecharLateralFlash } from '../panel';
import { irParaReel } from './moving';
import { togglePlay } from './players';
import { currentSlide, neighbour } from './slides';

const STEPS: Record<string, number> = { ArrowDown: 1, j: 1, ArrowUp: -1, k: -1 };

/** Moves through the feed with the arrow keys, and pauses with the space bar. Fields, buttons and links keep their own keys. */
export function listenForKeys(feed: HTMLElement, signal: AbortSignal) {
  document.addEventListener(
    'keydown',
    (event) => {
      const { key, ctrlKey, metaKey, altKey, defaultPrevented } = event;
      const target = event.target as Element;
      if (defaultPrevented || ctrlKey || metaKey || altKey || document.querySelector(':modal, :popover-open:not(.toasts)')) return;
      if (target.closest('input:not([type="range"]), textarea, select, [contenteditable]')) return;
      const slide = currentSlide(feed);
      if (key === 'Escape') fecharLateralFlash();
      if (!slide) return;
      if (STEPS[key]) {
        event.preventDefault();
        const next = neighbour(feed, STEPS[key]);
        irParaReel(next);
        if (feed.contains(document.activeElement)) next?.focus({ preventScroll: true }); // the slide with the focus will be emptied
      } else if (key === ' ' && !target.closest('a, button, summary')) {
        event.preventDefault();
        togglePlay(slide);
      }
    },
    { signal },
  );
}
