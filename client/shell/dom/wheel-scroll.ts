const wired = new WeakSet<Element>();

/** A mouse wheel moves the strip below it sideways, and at its end the page again. Each strip listens from the first visit of a mouse. */
export function enableHorizontalWheelScroll() {
  document.addEventListener('pointerover', ({ target, pointerType }) => {
    const strip = pointerType === 'mouse' && (target as Element).closest('[data-wheel]');
    if (!strip || wired.has(strip)) return;
    wired.add(strip);
    strip.addEventListener('wheel', (event) => {
      const { deltaX, deltaY } = event as WheelEvent;
      const before = strip.scrollLeft;
      if (Math.abs(deltaY) > Math.abs(deltaX)) strip.scrollLeft += deltaY;
      if (Math.abs(strip.scrollLeft - before) > 1) event.preventDefault();
    });
  });
}
