import { readFile } from 'node:fs/promises';
import pico from 'picojs';
import sharp from 'sharp';

/** What a face looks like, learned from many; the build brings it for the camera's effects. */
const CASCADE = 'dist/public/vendor/pico/facefinder';

const SIDE_PX = 240;
/** Real faces score 5 to 40; walls, cats and cups stay under 4. */
const MIN_SCORE = 5;

type Candidate = [row: number, column: number, size: number, score: number];

/** Whether a square picture shows somebody's face. */
export async function hasFace(path: string) {
  const cascade = new Int8Array(await readFile(CASCADE));
  const pixels = await sharp(path).resize(SIDE_PX, SIDE_PX, { fit: 'cover' }).removeAlpha().greyscale().raw().toBuffer();
  const image = { pixels, nrows: SIDE_PX, ncols: SIDE_PX, ldim: SIDE_PX };
  const size = { minsize: 36, maxsize: 228, shiftfactor: 0.12, scalefactor: 1.15 };
  const found: Candidate[] = pico.cluster_detections(pico.run_cascade(image, pico.unpack_cascade(cascade), size), 0.2);
  return found.some(([, , , score]) => score >= MIN_SCORE);
}
