/** So soon after something has opened or closed, a tap may still belong to the one that did it. */
export const DOUBLE_TAP_MS = 500;
/** How far apart a finger's two taps may be. */
const SAME_PLACE_PX = 40;

let changedAt = 0;
let last: Pick<MouseEvent, 'clientX' | 'clientY' | 'timeStamp' | 'target'> | undefined;

/** Says that something has opened or closed over the page, and something else lies under the finger now. */
export const layersChanged = () => {
  changedAt = performance.now();
};

/**
 * The second tap of a double tap is meant for what the first one met. It must neither answer a question that this has opened, before
 * anybody can read it, nor reach what lies below a sheet that it has closed.
 */
function ignoreSecondTap(event: MouseEvent) {
  const { clientX, clientY, timeStamp, target, detail } = event;
  const { pointerType } = event as PointerEvent;
  if (!detail || pointerType === 'mouse') return; // from the keyboard or a script; a mouse is aimed anew
  const isSecond =
    last &&
    last.timeStamp < changedAt &&
    timeStamp - changedAt < DOUBLE_TAP_MS &&
    target !== last.target &&
    Math.hypot(clientX - last.clientX, clientY - last.clientY) < SAME_PLACE_PX;
  last = { clientX, clientY, timeStamp, target };
  if (!isSecond) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

document.addEventListener('click', ignoreSecondTap, true);
