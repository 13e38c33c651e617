/** Gestures on the viewer's tap areas, other than a tap. */
interface Gestures {
  onHold(down: boolean): unknown;
  onSwipe(to: 'left' | 'right' | 'down'): unknown;
}

const MAX_TAP_MS = 300;
const MIN_SWIPE_PX = 48;

export function listenForGestures(viewer: HTMLElement, { onHold, onSwipe }: Gestures) {
  let press = { x: 0, y: 0, at: 0 };
  const sideOf = ({ target }: Event) => (target as Element).closest<HTMLElement>('.side');
  viewer.addEventListener('pointerdown', (event) => {
    const { clientX: x, clientY: y, timeStamp: at, pointerId, isPrimary } = event;
    if (!isPrimary || !sideOf(event)) return;
    press = { x, y, at };
    sideOf(event)?.setPointerCapture(pointerId); // the pointer may be released elsewhere
    onHold(true);
  });
  viewer.addEventListener('pointercancel', () => onHold(false));
  viewer.addEventListener('pointerup', (event) => {
    if (!sideOf(event)) return;
    onHold(false);
    const [right, down] = [event.clientX - press.x, event.clientY - press.y];
    if (Math.max(Math.abs(right), down) < MIN_SWIPE_PX) return;
    press.at = 0;
    onSwipe(down > Math.abs(right) ? 'down' : right > 0 ? 'right' : 'left');
  });
  // The click that ends a hold or a swipe is no tap.
  viewer.addEventListener(
    'click',
    (event) => {
      if (event.detail && sideOf(event) && event.timeStamp - press.at > MAX_TAP_MS) event.stopPropagation();
    },
    true,
  );
}
