import { must } from '../../../shell/dom/query';
import { estado } from '../state';
import { desenharPalco } from './compositor';
import { desenharMonitor, temConvidado } from './monitor';

let programa: CanvasRenderingContext2D | null = null;
let laco = 0;

/** Gives the stage's surface the size of the programme. */
export function prepararCanvas() {
  const canvas = must<HTMLCanvasElement>('#monitor');
  Object.assign(canvas, { width: estado.LARGURA, height: estado.ALTURA });
  programa = canvas.getContext('2d', { alpha: false });
}

/** Paints the stage for as long as the director's room is in use. */
export function cicloDesenho() {
  pararDesenho();
  laco = requestAnimationFrame(frame);
}

export function pararDesenho() {
  cancelAnimationFrame(laco);
}

function frame(agora: number) {
  if (!estado.vivo || estado.papel !== 'diretor' || !programa) return;
  desenhar(programa, agora);
  laco = requestAnimationFrame(frame);
}

function desenhar(g: CanvasRenderingContext2D, agora: number) {
  desenharPalco(g, estado.LARGURA, estado.ALTURA, agora);
  if (temConvidado()) desenharMonitor(g.canvas);
}
