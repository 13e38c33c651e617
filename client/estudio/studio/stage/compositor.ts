import { type Cena, videoDe } from '../state';
import { desenharFundo } from './background';
import { fotografarCena, palco, type Quadro, type Transicao } from './scene';

type Surface = CanvasRenderingContext2D;

interface Placement {
  opacidade?: number;
  /** Moved to the right, in pixels. */
  dx?: number;
  escala?: number;
}

interface Cell {
  x: number;
  y: number;
  w: number;
  h: number;
}

const CELL_TINT = 'rgba(2,8,5,.34)';
/** Lets a margin of the background show around the one camera on air. */
const CAMERA_SCALE = 0.94;

/** Paints the whole stage: the background, and the scene or the way to the next one. */
export function desenharPalco(g: Surface, larg: number, alt: number, agora: number) {
  desenharFundo(g, larg, alt, agora);
  if (palco.transicao) desenharTransicao(g, larg, alt, agora, palco.transicao);
  else desenharCenaEm(g, larg, alt, fotografarCena());
}

function desenharTransicao(g: Surface, larg: number, alt: number, agora: number, transicao: Transicao) {
  const { de, para, efeito, inicio, duracao } = transicao;
  const p = duracao ? Math.min(1, Math.max(0, (agora - inicio) / duracao)) : 1;
  const s = 1 - (1 - p) ** 3;
  const draw = (quadro: Quadro, placement?: Placement) => desenharCenaEm(g, larg, alt, quadro, placement);
  if (efeito === 'dissolver') {
    draw(de);
    draw(para, { opacidade: s });
  } else if (efeito === 'deslizar') {
    draw(de, { dx: -larg * s });
    draw(para, { dx: larg * (1 - s) });
  } else if (efeito === 'zoom') {
    draw(de, { opacidade: 1 - s, escala: 1 + 0.2 * s });
    draw(para, { opacidade: s, escala: 0.86 + 0.14 * s });
  } else if (efeito === 'fade') {
    if (p < 0.5) draw(de, { opacidade: 1 - 2 * p });
    else draw(para, { opacidade: 2 * (p - 0.5) });
  } else {
    draw(para);
  }
  if (p >= 1) palco.transicao = null;
}

function desenharCenaEm(g: Surface, larg: number, alt: number, quadro: Quadro, { opacidade = 1, dx = 0, escala = 1 }: Placement = {}) {
  g.save();
  g.translate(larg / 2 + dx, alt / 2);
  g.scale(escala, escala);
  g.translate(-larg / 2, -alt / 2);
  if (quadro.tipo === 'destaque') desenharCameraEm(g, larg, alt, quadro.sub, opacidade);
  else desenharLayout(g, larg, alt, quadro.tipo, quadro.subs, opacidade);
  g.restore();
}

/** One camera alone: it fills a lying programme and is seen whole in an upright one. */
const desenharCameraEm = (g: Surface, larg: number, alt: number, sub: string | null, opacidade: number) =>
  desenharVideoEm(g, { x: 0, y: 0, w: larg, h: alt }, sub, { opacidade, escala: CAMERA_SCALE, ajuste: larg >= alt ? 'cover' : 'fit' });

/** Draws somebody's video in the middle of a cell, if there is a picture of it. */
export function desenharVideoEm(
  g: Surface,
  { x, y, w, h }: Cell,
  sub: string | null,
  { opacidade = 1, escala = 1, ajuste = 'cover' as 'cover' | 'fit' } = {},
) {
  const video = videoDe(sub);
  if (!video?.videoWidth) return false;
  const [kx, ky] = [(w * escala) / video.videoWidth, (h * escala) / video.videoHeight];
  const k = ajuste === 'fit' ? Math.min(kx, ky) : Math.max(kx, ky);
  const [drawnW, drawnH] = [video.videoWidth * k, video.videoHeight * k];
  g.globalAlpha = Math.min(1, Math.max(0, opacidade));
  g.drawImage(video, x + (w - drawnW) / 2, y + (h - drawnH) / 2, drawnW, drawnH);
  g.globalAlpha = 1;
  return true;
}

function desenharLayout(g: Surface, larg: number, alt: number, cena: Cena, subs: string[], opacidade: number) {
  const shown = subs.slice(0, 4);
  for (const [i, cell] of celulasDoLayout(larg, alt, cena, shown.length).entries()) {
    if (!shown[i]) continue;
    inCell(g, cell, CELL_TINT, opacidade, () => desenharVideoEm(g, cell, shown[i] as string, { opacidade, ajuste: 'fit' }));
  }
}

/** Fills a cell, and keeps what is drawn inside it. */
export function inCell(g: Surface, { x, y, w, h }: Cell, fill: string, opacidade: number, draw: () => unknown) {
  g.save();
  g.beginPath();
  g.rect(x, y, w, h);
  g.clip();
  g.fillStyle = fill;
  g.globalAlpha = opacidade;
  g.fillRect(x, y, w, h);
  g.globalAlpha = 1;
  draw();
  g.restore();
}

const vao = (larg: number, alt: number) => Math.round(Math.min(larg, alt) * 0.012);

function celulasDoLayout(larg: number, alt: number, cena: Cena, n: number): Cell[] {
  if (cena === 'triplo' && n >= 3) return celulasDoTriplo(larg, alt);
  return celulasDeCena(larg, alt, cena === 'grade' ? n : Math.min(2, n));
}

/** The large one and two small ones beside it, or below it on an upright stage. */
function celulasDoTriplo(larg: number, alt: number): Cell[] {
  const g = vao(larg, alt);
  if (larg >= alt) {
    const large = Math.floor((larg - g) * 0.66);
    const half = Math.floor((alt - g) / 2);
    const [x, w] = [large + g, larg - large - g];
    return [
      { x: 0, y: 0, w: large, h: alt },
      { x, y: 0, w, h: half },
      { x, y: half + g, w, h: alt - half - g },
    ];
  }
  const large = Math.floor((alt - g) * 0.66);
  const half = Math.floor((larg - g) / 2);
  const [y, h] = [large + g, alt - large - g];
  return [
    { x: 0, y: 0, w: larg, h: large },
    { x: 0, y, w: half, h },
    { x: half + g, y, w: larg - half - g, h },
  ];
}

/** Up to four cells of one size. */
function celulasDeCena(larg: number, alt: number, n: number): Cell[] {
  const g = vao(larg, alt);
  const [w, h] = [Math.floor((larg - g) / 2), Math.floor((alt - g) / 2)];
  if (n <= 1) return [{ x: 0, y: 0, w: larg, h: alt }];
  if (n === 2 && larg >= alt) return [0, w + g].map((x) => ({ x, y: 0, w, h: alt }));
  if (n === 2) return [0, h + g].map((y) => ({ x: 0, y, w: larg, h }));
  const top = [0, w + g].map((x) => ({ x, y: 0, w, h }));
  const bottom = n === 3 ? [Math.round((larg - w) / 2)] : [0, w + g];
  return [...top, ...bottom.map((x) => ({ x, y: h + g, w, h }))];
}
