import type { Box } from './tracker';

/** A camera frame, and its height at the detector's width. */
export interface DetectionRequest {
  frame: VideoFrame | ImageBitmap;
  height: number;
}

type Candidate = [row: number, column: number, size: number, score: number];

interface GreyImage {
  pixels: Uint8Array;
  nrows: number;
  ncols: number;
  /** The width of the picture that this may be a part of. */
  ldim: number;
}

declare const pico: {
  unpack_cascade(bytes: Int8Array): unknown;
  run_cascade(image: GreyImage, classify: unknown, params: object): Candidate[];
  cluster_detections(found: Candidate[], overlap: number): Candidate[];
};
declare function importScripts(address: string): void;

const WIDTH_PX = 240;
const MIN_SCORE = 40;
/** Brings this cascade's scores to the scale of `MIN_SCORE`: it gives real faces 5 to 40, and stays under 4 without one. */
const SCORE_SCALE = 8;
/** The cascade's box is square, and a face is not: unstretched, lipstick lands above the mouth. Checked on twelve faces. */
const HEIGHT_PER_WIDTH = 1.3;
/** How far the eyes are above the box's centre, as a fraction of its height. The stretch leaves them in place. */
const EYE_OFFSET = 0.07;
const canvas = new OffscreenCanvas(WIDTH_PX, 1);
const context = canvas.getContext('2d', { willReadFrequently: true }) as OffscreenCanvasRenderingContext2D;
const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value));

/**
 * A worker, because a detection takes longer than a frame. It posts null once when it is ready, and then answers each
 * request with a box or null. It never posts when the library or the cascade fails to load.
 */
async function start() {
  importScripts('/vendor/pico/pico.js');
  const response = await fetch('/vendor/pico/facefinder', { cache: 'force-cache' });
  if (!response.ok) return;
  const classify = pico.unpack_cascade(new Int8Array(await response.arrayBuffer()));
  addEventListener('message', ({ data }) => postMessage(findFace(data, classify)));
  postMessage(null);
}

function findFace({ frame, height }: DetectionRequest, classify: unknown): Box | null {
  if (canvas.height !== height) canvas.height = height;
  context.drawImage(frame, 0, 0, WIDTH_PX, height);
  frame.close();
  const { data } = context.getImageData(0, 0, WIDTH_PX, height);
  const pixels = new Uint8Array(WIDTH_PX * height);
  for (let i = 0, at = 0; i < pixels.length; i++, at += 4)
    pixels[i] = (2 * (data[at] as number) + 7 * (data[at + 1] as number) + (data[at + 2] as number)) / 10;

  const image = { pixels, nrows: height, ncols: WIDTH_PX, ldim: WIDTH_PX };
  const best = findBest(image, classify, { shiftfactor: 0.12, minsize: 36, maxsize: 228, scalefactor: 1.15 });
  if (!best || best[3] * SCORE_SCALE <= MIN_SCORE) return null;
  const [row, column, size] = refine(image, classify, best);
  const boxHeight = size * HEIGHT_PER_WIDTH;
  return {
    x: clamp(column / WIDTH_PX, 0.05, 0.95),
    y: clamp((row + EYE_OFFSET * (boxHeight - size)) / height, 0.05, 0.95),
    w: clamp(size / WIDTH_PX, 0.16, 0.9),
    h: clamp(boxHeight / height, 0.16, 0.9),
  };
}

function findBest(image: GreyImage, classify: unknown, search: object): Candidate | undefined {
  return pico.cluster_detections(pico.run_cascade(image, classify, search), 0.2).sort((a, b) => b[3] - a[3])[0];
}

/** Looks again around a face, in small steps: the coarse search puts lipstick on the chin of every tenth one. */
function refine(image: GreyImage, classify: unknown, found: Candidate): Candidate {
  const [row, column, size] = found;
  const reach = 0.75 * size;
  const top = Math.max(0, Math.round(row - reach));
  const left = Math.max(0, Math.round(column - reach));
  const part = {
    pixels: image.pixels.subarray(top * image.ldim + left),
    nrows: Math.min(image.nrows, Math.round(row + reach)) - top,
    ncols: Math.min(image.ncols, Math.round(column + reach)) - left,
    ldim: image.ldim,
  };
  const best = findBest(part, classify, { shiftfactor: 0.04, minsize: 0.85 * size, maxsize: 1.2 * size, scalefactor: 1.05 });
  return best ? [best[0] + top, best[1] + left, best[2], best[3]] : found;
}

start().catch(() => {}); // without it the effects stay where they are
