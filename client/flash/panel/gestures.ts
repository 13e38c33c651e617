import { authorName, clipOf } from '../card';
import { openReelActions } from '../card/actions';
import { dragReels, irParaReel } from '../reels/moving';
import { neighbour } from '../reels/slides';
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
  hold?: number;
  /** Where the finger went first; none while it stands. */
  axis?: 'x' | 'y';
  /** How far it has pulled the picture down. */
  dragged: number;
}

/**
 * A hold, a swipe or a right click on a feed. Vertical swipes are not left to the browser's scrolling: after a short one it
 * returns to the same clip, and it settles late.
 */
export function ligarGestosReel(feed: HTMLElement, leave: () => void) {
  let press: Press | undefined;
  /** The click that ends a swipe is no tap. */
  let ignoresClick = false;

  const cancelHold = () => window.clearTimeout(press?.hold);
  const slideUnder = ({ target }: Event) => [...feed.children].find((slide) => slide.contains(target as Node)) as HTMLElement | undefined;

  function openActions(slide: HTMLElement) {
    cancelHold();
    void openReelActions(slide);
    ignoreRelease();
    press = undefined;
  }

  feed.addEventListener('pointerdown', (event) => {
    const { pageX: x, pageY: y, timeStamp: at, pointerType } = event;
    const target = event.target as Element;
    const slide = slideUnder(event);
    ignoresClick = false;
    cancelHold();
    press = undefined;
    const selectsText = pointerType === 'mouse' && target.closest('.caption');
    if (!slide || event.button || !event.isPrimary || selectsText || target.closest(NO_GESTURES)) return;
    press = { slide, x, y, at, dragged: 0, hold: clipOf(slide) && window.setTimeout(() => openActions(slide), HOLD_MS) };
  });

  feed.addEventListener('pointermove', ({ pageX, pageY, pointerId, isPrimary }) => {
    if (!press || !isPrimary) return;
    const [right, down] = [pageX - press.x, pageY - press.y];
    if (!press.axis && Math.max(Math.abs(right), Math.abs(down)) > HOLD_TOLERANCE_PX) {
      cancelHold();
      press.axis = Math.abs(down) > Math.abs(right) ? 'y' : 'x';
      feed.setPointerCapture(pointerId); // the pointer may be released elsewhere
    }
    if (press.axis !== 'y') return;
    press.dragged = down;
    dragReels(press.slide, down);
  });

  feed.addEventListener('pointerleave', cancelHold);
  feed.addEventListener('pointercancel', () => {
    cancelHold();
    if (press?.dragged) irParaReel(press.slide, 'smooth', press.dragged);
    press = undefined;
  });

  feed.addEventListener('contextmenu', (event) => {
    const slide = slideUnder(event);
    if (!slide || !clipOf(slide)) return;
    event.preventDefault();
    openActions(slide);
  });

  feed.addEventListener('pointerup', ({ pageX, pageY, timeStamp, isPrimary }) => {
    if (!press || !isPrimary) return;
    cancelHold();
    const { slide, x, y, at, axis } = press;
    press = undefined;
    if (!axis) {
      if (timeStamp - at >= HOLD_MS && clipOf(slide)) openActions(slide); // the page was too busy to notice in time
      return;
    }
    ignoresClick = true;
    const [right, down] = [pageX - x, pageY - y];
    const isQuick = timeStamp - at <= SWIPE_MS;
    if (axis === 'y') {
      const isSwipe = isQuick && Math.abs(down) > Math.max(VERTICAL_SWIPE_PX, Math.abs(right));
      const next = isSwipe || Math.abs(down) > feed.clientHeight / 2 ? neighbour(feed, down < 0 ? 1 : -1) : undefined;
      irParaReel(next ?? slide, 'smooth', down);
    } else if (isQuick && Math.abs(right) > Math.max(SIDEWAYS_SWIPE_PX, Math.abs(down))) {
      const clip = clipOf(slide);
      if (right < 0) void (clip && abrirLateralFlash(clip.author_sub, authorName(clip), slide));
      else if (!fecharLateralFlash()) leave();
    }
  });

  feed.addEventListener(
    'click',
    (event) => {
      // The keyboard's clicks have no detail.
      if (ignoresClick && event.detail) {
        event.preventDefault();
        event.stopPropagation();
      }
      ignoresClick = false;
    },
    true,
  );
}

/** The release of the finger that has held a clip would tap whatever its actions show there. */
function ignoreRelease() {
  const next = new AbortController();
  const options = { capture: true, signal: next.signal };
  const ignore = (event: MouseEvent) => {
    if (!event.detail) return; // the keyboard's
    event.preventDefault();
    event.stopPropagation();
  };
  addEventListener('click', ignore, options);
  addEventListener('pointerdown', () => next.abort(), options);
}
