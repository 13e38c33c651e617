/** The editor's settings. The crop is in fractions of the picture. */
export interface Design {
  img: ImageBitmap;
  escala: number;
  /** Degrees, clockwise, in quarter turns. */
  rot: number;
  crop: { x: number; y: number; w: number; h: number };
  texto: string;
  /** The caption's size in pixels, on a sticker 320 px high. */
  tamanho: number;
  cor: string;
  /** The outline's colour, if any. */
  contorno: string | null;
}

/** The longest side of a sticker. */
const MAX_DIM = 512;

/** Draws a sticker at its export size: the preview and the export are the same canvas. */
export function drawSticker(canvas: HTMLCanvasElement, design: Design) {
  const { img, escala, rot, crop } = design;
  const cropW = Math.max(1, Math.round(crop.w * img.width));
  const cropH = Math.max(1, Math.round(crop.h * img.height));
  const cropX = Math.round(crop.x * (img.width - cropW));
  const cropY = Math.round(crop.y * (img.height - cropH));

  const isQuarterTurn = rot % 180 !== 0;
  const [baseW, baseH] = isQuarterTurn ? [cropH, cropW] : [cropW, cropH];
  const size = Math.min(1, MAX_DIM / Math.max(baseW, baseH));
  canvas.width = Math.max(1, Math.round(baseW * size)); // this also empties it
  canvas.height = Math.max(1, Math.round(baseH * size));

  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  context.imageSmoothingQuality = 'high';
  context.translate(canvas.width / 2, canvas.height / 2);
  context.rotate((rot * Math.PI) / 180);
  const width = (isQuarterTurn ? canvas.height : canvas.width) * escala;
  const height = (isQuarterTurn ? canvas.width : canvas.height) * escala;
  context.drawImage(img, cropX, cropY, cropW, cropH, -width / 2, -height / 2, width, height);
  context.resetTransform();
  writeCaption(context, design);
}

function writeCaption(context: CanvasRenderingContext2D, { texto, tamanho, cor, contorno }: Design) {
  const { width, height } = context.canvas;
  const size = Math.max(10, Math.round((tamanho * height) / 320));
  const bottom = height - Math.max(6, Math.round(0.025 * height));
  const position = [width / 2, bottom, width * 0.96] as const; // a long one is drawn narrower
  context.font = `bold ${size}px sans-serif`;
  context.textAlign = 'center';
  context.textBaseline = 'bottom';
  context.lineJoin = 'round';
  if (contorno) {
    context.strokeStyle = contorno;
    context.lineWidth = Math.max(2, size / 8);
    context.strokeText(texto, ...position);
  }
  context.fillStyle = cor;
  context.fillText(texto, ...position);
}
