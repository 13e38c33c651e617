const DIRECTIONS: Record<string, [x: number, y: number]> = { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1] };

/** How far a key moves what can also be dragged; nothing for a key that is no arrow. It then scrolls no page. */
export function arrowStep(event: KeyboardEvent, pixels: number) {
  const [x, y] = DIRECTIONS[event.key] ?? [];
  if (x === undefined || y === undefined) return;
  event.preventDefault();
  return { x: x * pixels, y: y * pixels };
}
