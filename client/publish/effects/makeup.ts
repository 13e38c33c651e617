/*
 * Paints makeup as plain canvas shapes over a face whose position is already known. The effect id
 * picks the parts through the colour tables, so one id can get both blush and lips, and an id that
 * matches nothing draws nothing. Sizes are fractions of the face's box, which lets the makeup grow
 * and shrink with the face, and intensity changes only the opacity.
 */
import { fillGlow } from './glow';
import type { FaceGeometry } from './tracker';

const PINK = '230 100 125';
const BLUSH: Record<string, string> = { blush_suave: PINK, makeup_fresh: PINK, makeup_bronze: '205 115 60' };

/** From the light above to the dark below. */
const LIPS: Record<string, [string, string, string]> = {
  labios_ruby: ['#f06276', '#d81b45', '#9e0f2c'],
  makeup_fresh: ['#f7a1b7', '#e05a86', '#b83a68'],
  labios_vivos: ['#f26d8d', '#e12a5a', '#b01540'],
};

/** Blush, a line over the eyes, or coloured lips. */
export function _maquiagem(context: CanvasRenderingContext2D, id: string, intensity: number, face: FaceGeometry) {
  // The helpers change the blend mode, opacity and line style of a context that the caller uses
  // again, so all of that is undone at the end.
  context.save();
  if (BLUSH[id]) drawBlush(context, BLUSH[id], intensity, face);
  if (id === 'delineador') drawEyeliner(context, intensity, face);
  if (LIPS[id]) drawLips(context, LIPS[id], intensity, face);
  context.restore();
}

function drawBlush(context: CanvasRenderingContext2D, colour: string, intensity: number, { cx, cy, w: fw, h: fh }: FaceGeometry) {
  context.globalCompositeOperation = 'multiply';
  const r = 0.17 * fw;
  const y = cy + 0.1 * fh;
  for (const x of [cx - 0.22 * fw, cx + 0.22 * fw])
    fillGlow(
      context,
      [x, y, r, 0.72 * r],
      [x, y, 1],
      [x, y, r],
      [0, colour, 0.42 * intensity],
      [0.65, colour, 0.2 * intensity],
      [1, colour, 0],
    );
  // Lips may follow within the same save, and would otherwise be multiplied into the picture too.
  context.globalCompositeOperation = 'source-over';
}

function drawEyeliner(context: CanvasRenderingContext2D, intensity: number, { cx, w: fw, eyeY, eyeDx }: FaceGeometry) {
  context.strokeStyle = `rgb(20 10 10 / ${0.82 * intensity})`;
  context.lineWidth = Math.max(2, 0.018 * fw);
  context.lineCap = 'round';
  for (const side of [-1, 1]) {
    // Offsets count away from the nose on both sides, so one path serves both eyes. With `cx` 360,
    // `fw` 300 and `eyeDx` 57, x(0.095) is 445.5 on the right and 274.5 on the left. Negative
    // values of `y` go up.
    const x = (outwards: number) => cx + side * (eyeDx + outwards * fw);
    const y = (down: number) => eyeY + down * fw;
    context.beginPath();
    context.moveTo(x(-0.075), y(0.012));
    context.quadraticCurveTo(x(0), y(-0.016), x(0.095), y(-0.048));
    context.quadraticCurveTo(x(0.107), y(-0.072), x(0.137), y(-0.082));
    context.stroke();
  }
}

function drawLips(context: CanvasRenderingContext2D, colours: string[], intensity: number, { cx, w: fw, mouthY }: FaceGeometry) {
  const mw = 0.17 * fw;
  const mh = 0.058 * fw;
  // Takes a control point and an end point in units of half the mouth's width and of `mh`, from
  // the mouth's centre: x runs from -1 to 1 between the corners.
  const curve = (...[cpx, cpy, x, y]: [number, number, number, number]) =>
    context.quadraticCurveTo(cx + cpx * mw, mouthY + cpy * mh, cx + x * mw, mouthY + y * mh);

  const fill = context.createLinearGradient(0, mouthY - mh, 0, mouthY + 1.25 * mh);
  for (const [n, at] of [0, 0.45, 1].entries()) fill.addColorStop(at, colours[n] as string);
  context.fillStyle = fill;
  // Intensity 0.8 gives 0.512; the fixed part keeps faint lips visible at low settings.
  context.globalAlpha = Math.min(0.74, 0.44 * intensity + 0.16);
  context.beginPath();
  // The outline runs from the left corner along the upper lip to the right one, then back below.
  context.moveTo(cx - mw, mouthY);
  curve(-0.55, -0.95, -0.2, -0.42);
  curve(-0.06, -0.78, 0, -0.34);
  curve(0.06, -0.78, 0.2, -0.42);
  curve(0.55, -0.95, 1, 0);
  curve(0.62, 0.98, 0, 1.08);
  curve(-0.62, 0.98, -1, 0);
  context.fill();

  context.globalAlpha = Math.min(0.5, 0.26 * intensity + 0.08);
  context.strokeStyle = 'rgb(55 8 22 / 0.7)';
  context.lineWidth = Math.max(1, 0.008 * fw);
  context.beginPath();
  context.moveTo(cx - 0.52 * mw, mouthY + 0.04 * mh);
  curve(0, 0.24, 0.52, 0.04);
  context.stroke();
}
