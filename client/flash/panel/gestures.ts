import { authorName, clipOf } from '../card';
import { openReelActions } from '../card/actions';
import { irParaReel, neighbour } from '../reels/slides';
import { abrirLateralFlash, fecharLateralFlash } from '.';

/** A finger held this long opens the clip's actions, unless it has moved further than this. */
const HOLD_MS = 480;
const HOLD_TOLERANCE_PX = 10;
/** A swipe is quicker than this and longer than these. */
const SWIPE_MS = 900;
const SIDEWAYS_SWIPE_PX = 60;
const VERTICAL_SWIPE_PX = 70;

/** What has gestures of its own, or is only tapped. */
const NO_GESTURES = '[data-reel="panel"], [data-reel="sound"], input';

interface Press {
  slide: HTMLElement;
  x: number;
  y: number;
  at: number;
  hold: number;
}

/** A hold, a swipe or a right click on any clip of a feed. Vertical swipes of a finger are the browser's own scrolling. */
export function ligarGestosReel(feed: HTMLElement, leave: () => void) {
  let press: Press | undefined;
  /** The click that ends a hold or a swipe is no tap. */
  let ignoresClick = false;

  const cancelHold = () => window.clearTimeout(press?.hold);

  function openActions(slide: HTMLElement) {
    cancelHold();
    press = undefined;
    ignoresClick = true;
    void openReelActions(slide);
  }

  feed.addEventListener('pointerdown', ({ target, button, isPrimary, pageX: x, pageY: y, timeStamp: at }) => {
    const slide = (target as Element).closest<HTMLElement>('.reel');
    ignoresClick = false;
    cancelHold();
    press = undefined;
    if (!slide || !clipOf(slide) || button || !isPrimary || (target as Element).closest(NO_GESTURES)) return;
    press = { slide, x, y, at, hold: window.setTimeout(() => openActions(slide), HOLD_MS) };
  });

  feed.addEventListener('pointermove', ({ pageX, pageY }) => {
    if (press && Math.max(Math.abs(pageX - press.x), Math.abs(pageY - press.y)) > HOLD_TOLERANCE_PX) cancelHold();
  });
  for (const type of ['pointercancel', 'pointerleave'] as const) feed.addEventListener(type, cancelHold);

  feed.addEventListener('contextmenu', (event) => {
    const slide = (event.target as Element).closest<HTMLElement>('.reel');
    if (!slide || !clipOf(slide)) return;
    event.preventDefault();
    openActions(slide);
  });

  feed.addEventListener('pointerup', ({ pageX, pageY, timeStamp }) => {
    cancelHold();
    if (!press) return;
    const { slide, x, y, at } = press;
    press = undefined;
    const [right, down] = [pageX - x, pageY - y];
    const [width, height] = [Math.abs(right), Math.abs(down)];
    ignoresClick = Math.max(width, height) > HOLD_TOLERANCE_PX;
    if (timeStamp - at > SWIPE_MS) return;
    if (width > SIDEWAYS_SWIPE_PX && width > height) {
      const clip = clipOf(slide);
      if (right < 0) void (clip && abrirLateralFlash(clip.author_sub, authorName(clip), slide));
      else if (!fecharLateralFlash()) leave();
    } else if (height > VERTICAL_SWIPE_PX && height > width) irParaReel(neighbour(feed, down < 0 ? 1 : -1));
  });

  feed.addEventListener(
    'click',
    (event) => {
      if (ignoresClick && event.detail) event.stopPropagation(); // the keyboard's clicks have no detail
      ignoresClick = false;
    },
    true,
  );
}
