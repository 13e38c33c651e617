import type { FaceGeometry } from './tracker';

type Draw = (context: CanvasRenderingContext2D, intensity: number, face: FaceGeometry) => void;

/** What people wear: its size comes from the face alone. */
const ACCESSORIES: Record<string, Draw> = {
  oculos_aviador: drawAviators,
  oculos_aviador2: drawAviators,
  oculos_retro: drawRoundGlasses,
  coroa_flores: drawCrown,
  orelhinhas: drawEars,
};

export function _acessorio(context: CanvasRenderingContext2D, id: string, intensity: number, face: FaceGeometry) {
  context.save();
  context.lineJoin = 'round';
  ACCESSORIES[id]?.(context, intensity, face);
  context.restore();
}

function drawLine(context: CanvasRenderingContext2D, colour: string, width: number, ...points: number[]) {
  const [x0, y0, ...rest] = points as [number, number, number, number, number, number];
  context.strokeStyle = colour;
  context.lineWidth = width;
  context.beginPath();
  context.moveTo(x0, y0);
  if (rest.length === 4) context.quadraticCurveTo(...rest);
  else context.lineTo(rest[0], rest[1]);
  context.stroke();
}

/** A line of light that stays inside the lens that was drawn last. */
function drawGlint(context: CanvasRenderingContext2D, colour: string, width: number, ...points: [number, number, number, number]) {
  context.save();
  context.clip();
  drawLine(context, colour, width, ...points);
  context.restore();
}

function drawAviators(context: CanvasRenderingContext2D, intensity: number, { cx, w: fw, eyeY }: FaceGeometry) {
  const lensW = 0.37 * fw;
  const lensH = 0.23 * fw;
  const gap = 0.05 * fw;
  const frame = Math.max(2, 0.02 * fw);
  const ly = eyeY - lensH / 2;
  for (const s of [-1, 1]) {
    const lx = cx + (s * (lensW + gap)) / 2 - lensW / 2;
    const at = (x: number, y: number) => [lx + x * lensW, ly + y * lensH] as const;
    const curve = (...[cpx, cpy, x, y]: [number, number, number, number]) => context.quadraticCurveTo(...at(cpx, cpy), ...at(x, y));
    context.beginPath();
    context.moveTo(...at(0.14, 0));
    curve(0, 0, 0, 0.34);
    curve(0, 0.84, 0.5, 0.96);
    curve(1, 0.84, 1, 0.34);
    curve(1, 0, 0.86, 0);
    curve(0.5, -0.12, 0.14, 0);
    const glass = context.createLinearGradient(0, ly, 0, ly + lensH);
    glass.addColorStop(0, 'rgb(18 26 36 / 0.82)');
    glass.addColorStop(0.55, 'rgb(8 14 22 / 0.62)');
    glass.addColorStop(1, 'rgb(18 26 36 / 0.78)');
    context.fillStyle = glass;
    context.fill();
    context.strokeStyle = '#16161a';
    context.lineWidth = frame;
    context.stroke();
    drawGlint(context, `rgb(255 255 255 / ${0.26 * intensity})`, Math.max(1.2, 0.012 * fw), ...at(0.12, 0.74), ...at(0.58, 0.14));
    const edge = s < 0 ? lx : lx + lensW;
    drawLine(context, '#1a1a1c', frame, edge, eyeY - 0.08 * lensH, cx + s * 0.55 * fw, eyeY + 0.12 * lensH);
  }
  const y = eyeY - 0.18 * lensH;
  drawLine(context, '#1a1a1c', frame, cx - 0.55 * gap, y, cx, eyeY - 0.4 * lensH, cx + 0.55 * gap, y);
}

function drawRoundGlasses(context: CanvasRenderingContext2D, intensity: number, { cx, w: fw, eyeY }: FaceGeometry) {
  const r = 0.2 * fw;
  const ex = 0.245 * fw;
  const frame = Math.max(2, 0.028 * fw);
  for (const s of [-1, 1]) {
    const x = cx + s * ex;
    context.beginPath();
    context.arc(x, eyeY, r, 0, 2 * Math.PI);
    context.fillStyle = 'rgb(42 22 12 / 0.62)';
    context.fill();
    context.strokeStyle = '#c8a228';
    context.lineWidth = frame;
    context.stroke();
    const shine = [x - 0.55 * r, eyeY + 0.45 * r, x + 0.5 * r, eyeY - 0.5 * r] as const;
    drawGlint(context, `rgb(255 255 200 / ${0.4 * intensity})`, Math.max(1.5, 0.014 * fw), ...shine);
    drawLine(context, '#b8941f', frame, x + s * r, eyeY - 0.1 * r, x + s * (r + 0.1 * fw), eyeY + 0.1 * r);
  }
  const y = eyeY - 0.12 * r;
  drawLine(context, '#c8a228', frame, cx - ex + r, y, cx, eyeY - 0.5 * r, cx + ex - r, y);
}

function drawCrown(context: CanvasRenderingContext2D, _intensity: number, { cx, cy, w: fw, h: fh }: FaceGeometry) {
  context.font = `${Math.max(14, Math.round(0.16 * fw))}px serif`;
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  for (const [k, flower] of ['🌸', '🌼', '🌺', '🌸', '🌼'].entries()) {
    const t = k / 4;
    context.fillText(flower, cx + (t - 0.5) * 0.68 * fw, cy - 0.58 * fh - Math.sin(t * Math.PI) * 0.08 * fh);
  }
}

function drawEars(context: CanvasRenderingContext2D, intensity: number, { cx, cy, w: fw, h: fh }: FaceGeometry) {
  const earW = 0.3 * fw;
  const earH = 0.42 * fw;
  for (const s of [-1, 1]) {
    context.save();
    context.translate(cx + s * 0.27 * fw, cy - 0.6 * fh);
    context.rotate(s * 0.16);
    context.beginPath();
    context.ellipse(0, 0, earW / 2, earH / 2, 0, 0, 2 * Math.PI);
    context.fillStyle = `rgb(255 180 200 / ${0.92 * intensity})`;
    context.fill();
    context.strokeStyle = `rgb(200 100 130 / ${0.9 * intensity})`;
    context.lineWidth = Math.max(1.5, 0.012 * fw);
    context.stroke();
    context.beginPath();
    context.ellipse(0, 0.04 * earH, 0.27 * earW, 0.34 * earH, 0, 0, 2 * Math.PI);
    context.fillStyle = `rgb(255 120 160 / ${0.6 * intensity})`;
    context.fill();
    context.restore();
  }
}
