type Circle = [x: number, y: number, r: number];
type Stop = [at: number, colour: string, opacity: number];

/** An ellipse filled with light or colour that changes from one circle to another. A colour is "red green blue". */
export function fillGlow(
  context: CanvasRenderingContext2D,
  [x, y, rx, ry]: [x: number, y: number, rx: number, ry: number],
  from: Circle,
  to: Circle,
  ...stops: Stop[]
) {
  const fill = context.createRadialGradient(...from, ...to);
  for (const [at, colour, opacity] of stops) fill.addColorStop(at, `rgb(${colour} / ${opacity})`);
  context.fillStyle = fill;
  context.beginPath();
  context.ellipse(x, y, rx, ry, 0, 0, 2 * Math.PI);
  context.fill();
}
