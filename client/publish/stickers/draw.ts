/** What somebody made of a picture. Lengths of the crop are parts of the picture's own. */
export interface Design {
  img: ImageBitmap;
  escala: number;
  /** Degrees, clockwise, in quarter turns. */
  rot: number;
  crop: { x: number; y: number; w: number; h: number };
  texto: string;
  /** On a sticker that is 320 high. */
  tamanho: number;
  cor: string;
  /** The colour around the letters, if any. */
  contorno: string | null;
}

/** The longest side of a sticker. */
const MAX_DIM = 512;

/** Draws a sticker in its own size. What a person sees while making it is what is sent. */
export function drawSticker(canvas: HTMLCanvasElement, design: Design) {
  const { img, escala, rot, crop } = design;
  const cropW = Math.max(1, Math.round(crop.w * img.width));
  const cropH = Math.max(1, Math.round(crop.h * img.height));
  const cropX = Math.round(crop.x * (img.width - cropW));
  const cropY = Math.round(crop.y * (img.height - cropH));

  const lying = rot % 180 !== 0;
  const [baseW, baseH] = lying ? [cropH, cropW] : [cropW, cropH];
  const size = Math.min(1, MAX_DIM / Math.max(baseW, baseH));
  canvas.width = Math.max(1, Math.round(baseW * size)); // this also empties it
  canvas.height = Math.max(1, Math.round(baseH * size));

  const pen = canvas.getContext('2d') as CanvasRenderingContext2D;
  pen.imageSmoothingQuality = 'high';
  pen.translate(canvas.width / 2, canvas.height / 2);
  pen.rotate((rot * Math.PI) / 180);
  const width = (lying ? canvas.height : canvas.width) * escala;
  const height = (lying ? canvas.width : canvas.height) * escala;
  pen.drawImage(img, cropX, cropY, cropW, cropH, -width / 2, -height / 2, width, height);
  pen.resetTransform();
  writeCaption(pen, design);
}

function writeCaption(pen: CanvasRenderingContext2D, { texto, tamanho, cor, contorno }: Design) {
  const { width, height } = pen.canvas;
  const size = Math.max(10, Math.round((tamanho * height) / 320));
  const bottom = height - Math.max(6, Math.round(0.025 * height));
  const place = [width / 2, bottom, width * 0.96] as const; // a long one is drawn narrower
  pen.font = `bold ${size}px sans-serif`;
  pen.textAlign = 'center';
  pen.textBaseline = 'bottom';
  pen.lineJoin = 'round';
  if (contorno) {
    pen.strokeStyle = contorno;
    pen.lineWidth = Math.max(2, size / 8);
    pen.strokeText(texto, ...place);
  }
  pen.fillStyle = cor;
  pen.fillText(texto, ...place);
}
