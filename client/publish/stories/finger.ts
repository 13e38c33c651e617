/** What a finger or a mouse does on the viewer's sides, besides tapping them. */
interface Gestures {
  hold(down: boolean): unknown;
  swipe(to: 'left' | 'right' | 'down'): unknown;
}

const TAP = 300;
const SWIPE = 48;

export function followFinger(place: HTMLElement, { hold, swipe }: Gestures) {
  let press = { x: 0, y: 0, at: 0 };
  const sideOf = ({ target }: Event) => (target as Element).closest<HTMLElement>('.side');
  place.addEventListener('pointerdown', (event) => {
    const { clientX: x, clientY: y, timeStamp: at, pointerId, isPrimary } = event;
    if (!isPrimary || !sideOf(event)) return;
    press = { x, y, at };
    sideOf(event)?.setPointerCapture(pointerId); // a mouse may be let go elsewhere
    hold(true);
  });
  place.addEventListener('pointercancel', () => hold(false));
  place.addEventListener('pointerup', (event) => {
    if (!sideOf(event)) return;
    hold(false);
    const [right, down] = [event.clientX - press.x, event.clientY - press.y];
    if (Math.max(Math.abs(right), down) < SWIPE) return;
    press.at = 0;
    swipe(down > Math.abs(right) ? 'down' : right > 0 ? 'right' : 'left');
  });
  // Whoever held or swiped has not tapped.
  place.addEventListener(
    'click',
    (event) => {
      if (event.detail && sideOf(event) && event.timeStamp - press.at > TAP) event.stopPropagation();
    },
    true,
  );
}
