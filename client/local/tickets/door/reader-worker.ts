import { BarcodeDetector, prepareZXingModule } from 'barcode-detector/ponyfill';
import { DECODER } from './decoder';

/** A code in a picture, and where it is there. */
export interface FoundCode {
  text: string;
  /** As a polygon's points, in the picture's pixels. */
  corners: string;
  width: number;
  height: number;
}

/**
 * A worker, because reading a picture takes longer than a frame, and because the page's content policy forbids WebAssembly
 * and does not hold here. Posts whether the decoder has loaded, and then answers each picture with its code or null.
 */
async function start() {
  await prepareZXingModule({ overrides: { locateFile: () => DECODER }, fireImmediately: true });
  const detector = new BarcodeDetector({ formats: ['qr_code'] });
  addEventListener('message', async ({ data: picture }: MessageEvent<ImageBitmap>) => {
    const { width, height } = picture;
    const [found] = await detector.detect(picture).catch(() => []);
    picture.close();
    const corners = found?.cornerPoints.map(({ x, y }) => `${x},${y}`).join(' ');
    postMessage(found ? ({ text: found.rawValue, corners, width, height } as FoundCode) : null);
  });
}

start().then(
  () => postMessage(true),
  () => postMessage(false),
);
