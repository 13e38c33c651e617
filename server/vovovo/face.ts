import { readFile } from 'node:fs/promises';
import pico from 'picojs';
import sharp, { type Sharp } from 'sharp';

/** What a face looks like, learned from many; the build brings it for the camera's effects. */
const CASCADE = 'dist/public/vendor/pico/facefinder';

const SIDE_PX = 240;
/** The cascade knows upright faces, and people tilt their heads for a picture: it is turned, too. */
const TILTS_DEG = [0, -20, 20, -40, 40];
/** Real faces score 5 to 40; walls, cats and cups stay under 4, and under 7 in the turned pictures. */
const MIN_SCORE = 5;
const MIN_TILTED_SCORE = 7;

type Candidate = [row: number, column: number, size: number, score: number];

/** Whether a square picture shows somebody's face. */
export async function hasFace(path: string) {
  const classify = pico.unpack_cascade(new Int8Array(await readFile(CASCADE)));
  const picture = await sharp(path).resize(SIDE_PX, SIDE_PX, { fit: 'cover' }).removeAlpha().greyscale().png().toBuffer();
  for (const tilt of TILTS_DEG)
    if ((await scoreOf(sharp(picture).rotate(tilt, { background: 'grey' }), classify)) >= (tilt ? MIN_TILTED_SCORE : MIN_SCORE))
      return true;
  return false;
}

async function scoreOf(picture: Sharp, classify: ReturnType<typeof pico.unpack_cascade>) {
  const { data: pixels, info } = await picture.greyscale().raw().toBuffer({ resolveWithObject: true });
  const image = { pixels, nrows: info.height, ncols: info.width, ldim: info.width };
  const search = { minsize: 36, maxsize: 228, shiftfactor: 0.12, scalefactor: 1.15 };
  const found: Candidate[] = pico.cluster_detections(pico.run_cascade(image, classify, search), 0.2);
  return Math.max(0, ...found.map(([, , , score]) => score));
}
