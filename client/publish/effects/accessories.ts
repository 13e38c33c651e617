import type { FaceGeometry } from './tracker';

type Draw = (pen: CanvasRenderingContext2D, i: number, face: FaceGeometry) => void;

/** What people wear: its size comes from the face alone. */
const ACCESSORIES: Record<string, Draw> = {
  oculos_aviador: drawAviators,
  oculos_aviador2: drawAviators,
  oculos_retro: drawRoundGlasses,
  coroa_flores: drawCrown,
  orelhinhas: drawEars,
};

export function acessorio(pen: CanvasRenderingContext2D, id: string, i: number, face: FaceGeometry) {
  pen.save();
  pen.lineJoin = 'round';
  ACCESSORIES[id]?.(pen, i, face);
  pen.restore();
}

function line(pen: CanvasRenderingContext2D, colour: string, width: number, ...points: number[]) {
  const [x0, y0, ...rest] = points as [number, number, number, number, number, number];
  pen.strokeStyle = colour;
  pen.lineWidth = width;
  pen.beginPath();
  pen.moveTo(x0, y0);
  if (rest.length === 4) pen.quadraticCurveTo(...rest);
  else pen.lineTo(rest[0], rest[1]);
  pen.stroke();
}

/** A line of light that stays inside the lens that was drawn last. */
function glint(pen: CanvasRenderingContext2D, colour: string, width: number, ...points: [number, number, number, number]) {
  pen.save();
  pen.clip();
  line(pen, colour, width, ...points);
  pen.restore();
}

function drawAviators(pen: CanvasRenderingContext2D, i: number, { cx, w: fw, eyeY }: FaceGeometry) {
  const lensW = 0.37 * fw;
  const lensH = 0.23 * fw;
  const gap = 0.05 * fw;
  const frame = Math.max(2, 0.02 * fw);
  const ly = eyeY - lensH / 2;
  for (const s of [-1, 1]) {
    const lx = cx + (s * (lensW + gap)) / 2 - lensW / 2;
    const at = (x: number, y: number) => [lx + x * lensW, ly + y * lensH] as const;
    const curve = (...[cpx, cpy, x, y]: [number, number, number, number]) => pen.quadraticCurveTo(...at(cpx, cpy), ...at(x, y));
    pen.beginPath();
    pen.moveTo(...at(0.14, 0));
    curve(0, 0, 0, 0.34);
    curve(0, 0.84, 0.5, 0.96);
    curve(1, 0.84, 1, 0.34);
    curve(1, 0, 0.86, 0);
    curve(0.5, -0.12, 0.14, 0);
    const glass = pen.createLinearGradient(0, ly, 0, ly + lensH);
    glass.addColorStop(0, 'rgb(18 26 36 / 0.82)');
    glass.addColorStop(0.55, 'rgb(8 14 22 / 0.62)');
    glass.addColorStop(1, 'rgb(18 26 36 / 0.78)');
    pen.fillStyle = glass;
    pen.fill();
    pen.strokeStyle = '#16161a';
    pen.lineWidth = frame;
    pen.stroke();
    glint(pen, `rgb(255 255 255 / ${0.26 * i})`, Math.max(1.2, 0.012 * fw), ...at(0.12, 0.74), ...at(0.58, 0.14));
    const edge = s < 0 ? lx : lx + lensW;
    line(pen, '#1a1a1c', frame, edge, eyeY - 0.08 * lensH, cx + s * 0.55 * fw, eyeY + 0.12 * lensH);
  }
  const y = eyeY - 0.18 * lensH;
  line(pen, '#1a1a1c', frame, cx - 0.55 * gap, y, cx, eyeY - 0.4 * lensH, cx + 0.55 * gap, y);
}

function drawRoundGlasses(pen: CanvasRenderingContext2D, i: number, { cx, w: fw, eyeY }: FaceGeometry) {
  const r = 0.2 * fw;
  const ex = 0.245 * fw;
  const frame = Math.max(2, 0.028 * fw);
  for (const s of [-1, 1]) {
    const x = cx + s * ex;
    pen.beginPath();
    pen.arc(x, eyeY, r, 0, 2 * Math.PI);
    pen.fillStyle = 'rgb(42 22 12 / 0.62)';
    pen.fill();
    pen.strokeStyle = '#c8a228';
    pen.lineWidth = frame;
    pen.stroke();
    const shine = [x - 0.55 * r, eyeY + 0.45 * r, x + 0.5 * r, eyeY - 0.5 * r] as const;
    glint(pen, `rgb(255 255 200 / ${0.4 * i})`, Math.max(1.5, 0.014 * fw), ...shine);
    line(pen, '#b8941f', frame, x + s * r, eyeY - 0.1 * r, x + s * (r + 0.1 * fw), eyeY + 0.1 * r);
  }
  const y = eyeY - 0.12 * r;
  line(pen, '#c8a228', frame, cx - ex + r, y, cx, eyeY - 0.5 * r, cx + ex - r, y);
}

function drawCrown(pen: CanvasRenderingContext2D, _i: number, { cx, cy, w: fw, h: fh }: FaceGeometry) {
  pen.font = `${Math.max(14, Math.round(0.16 * fw))}px serif`;
  pen.textAlign = 'center';
  pen.textBaseline = 'middle';
  for (const [k, flower] of ['🌸', '🌼', '🌺', '🌸', '🌼'].entries()) {
    const t = k / 4;
    pen.fillText(flower, cx + (t - 0.5) * 0.68 * fw, cy - 0.58 * fh - Math.sin(t * Math.PI) * 0.08 * fh);
  }
}

function drawEars(pen: CanvasRenderingContext2D, i: number, { cx, cy, w: fw, h: fh }: FaceGeometry) {
  const earW = 0.3 * fw;
  const earH = 0.42 * fw;
  for (const s of [-1, 1]) {
    pen.save();
    pen.translate(cx + s * 0.27 * fw, cy - 0.6 * fh);
    pen.rotate(s * 0.16);
    pen.beginPath();
    pen.ellipse(0, 0, earW / 2, earH / 2, 0, 0, 2 * Math.PI);
    pen.fillStyle = `rgb(255 180 200 / ${0.92 * i})`;
    pen.fill();
    pen.strokeStyle = `rgb(200 100 130 / ${0.9 * i})`;
    pen.lineWidth = Math.max(1.5, 0.012 * fw);
    pen.stroke();
    pen.beginPath();
    pen.ellipse(0, 0.04 * earH, 0.27 * earW, 0.34 * earH, 0, 0, 2 * Math.PI);
    pen.fillStyle = `rgb(255 120 160 / ${0.6 * i})`;
    pen.fill();
    pen.restore();
  }
}
