/** So soon after the page has changed, a tap may still belong to the one that did it. */
const DOUBLE_TAP_MS = 500;
/** How far apart a finger's two taps may be. */
const SAME_PLACE_PX = 40;

let changedAt = 0;
let last: MouseEvent | undefined;

/**
 * Says that something else may lie under the finger now: something has opened or closed over the page, or what a button did has put
 * the next one in its place.
 */
export const layoutChanged = () => {
  changedAt = performance.now();
};

/** Whether somebody has just tapped this button: a list presses the one for its next page by itself, and that takes no tap away. */
export const wasTapped = (button: Element) => button.contains(last?.target as Node | null);

/**
 * The second tap of a double tap is meant for what the first one met. It must neither answer a question that this has opened, before
 * anybody can read it, nor take the step after this one, nor reach what lies below a sheet that it has closed, nor decide about the
 * next row of a list that has moved up. The same goes for a double click.
 */
function ignoreSecondTap(event: MouseEvent) {
  const { clientX, clientY, timeStamp, target, detail } = event;
  if (!detail) return; // from the keyboard or a script
  const isSecond =
    last &&
    last.timeStamp < changedAt &&
    timeStamp - changedAt < DOUBLE_TAP_MS &&
    target !== last.target &&
    // A mouse is aimed anew for every click but a double one, which the browser counts.
    ((event as PointerEvent).pointerType === 'mouse'
      ? detail > 1
      : Math.hypot(clientX - last.clientX, clientY - last.clientY) < SAME_PLACE_PX);
  if (isSecond) {
    event.preventDefault();
    event.stopImmediatePropagation();
  } else last = event;
}

document.addEventListener('click', ignoreSecondTap, true);
