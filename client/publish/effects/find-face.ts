import type { Box } from './tracker';

/** A picture of the camera, and how high it is when 240 pixels wide. */
export interface Picture {
  frame: VideoFrame | ImageBitmap;
  height: number;
}

type Candidate = [row: number, column: number, size: number, score: number];

declare const pico: {
  unpack_cascade(bytes: Int8Array): unknown;
  run_cascade(image: object, classify: unknown, params: object): Candidate[];
  cluster_detections(found: Candidate[], overlap: number): Candidate[];
};
declare function importScripts(address: string): void;

const WIDTH = 240;
const MIN_SCORE = 40;
/** Brings this cascade's scores to the scale of `MIN_SCORE`: it gives real faces 5 to 40, and stays under 4 without one. */
const SCORE_SCALE = 8;
const surface = new OffscreenCanvas(WIDTH, 1);
const pen = surface.getContext('2d', { willReadFrequently: true }) as OffscreenCanvasRenderingContext2D;
const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value));

/**
 * Looks for faces on a thread of its own: that takes longer than the page has for a frame. It says once that it is
 * ready, and then answers each picture with a face or none. It stays silent for ever when a part of it does not come.
 */
async function start() {
  importScripts('/vendor/pico/pico.js');
  const answer = await fetch('/vendor/pico/facefinder', { cache: 'force-cache' });
  if (!answer.ok) return;
  const classify = pico.unpack_cascade(new Int8Array(await answer.arrayBuffer()));
  addEventListener('message', ({ data }) => postMessage(findFace(data, classify)));
  postMessage(null);
}

function findFace({ frame, height }: Picture, classify: unknown): Box | null {
  if (surface.height !== height) surface.height = height;
  pen.drawImage(frame, 0, 0, WIDTH, height);
  frame.close();
  const { data } = pen.getImageData(0, 0, WIDTH, height);
  const pixels = new Uint8Array(WIDTH * height);
  for (let i = 0, at = 0; i < pixels.length; i++, at += 4)
    pixels[i] = (2 * (data[at] as number) + 7 * (data[at + 1] as number) + (data[at + 2] as number)) / 10;

  const image = { pixels, nrows: height, ncols: WIDTH, ldim: WIDTH };
  const found = pico.run_cascade(image, classify, { shiftfactor: 0.12, minsize: 36, maxsize: 228, scalefactor: 1.15 });
  const sure = pico.cluster_detections(found, 0.2).filter(([, , , score]) => score * SCORE_SCALE > MIN_SCORE);
  const best = sure.sort((a, b) => b[3] - a[3])[0];
  if (!best) return null;
  const [row, column, size] = best;
  return {
    x: clamp(column / WIDTH, 0.05, 0.95),
    y: clamp(row / height, 0.05, 0.95),
    w: clamp(size / WIDTH, 0.16, 0.9),
    h: clamp(size / height, 0.16, 0.9),
  };
}

start().catch(() => {}); // without it the effects stay where they are
