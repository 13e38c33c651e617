/** Lets a mouse wheel move a strip sideways that is wider than its place. */
export function enableHorizontalWheelScroll(strip: HTMLElement) {
  strip.addEventListener('wheel', (event) => {
    if (Math.abs(event.deltaY) <= Math.abs(event.deltaX) || strip.scrollWidth <= strip.clientWidth) return;
    event.preventDefault();
    strip.scrollLeft += event.deltaY;
  });
}
