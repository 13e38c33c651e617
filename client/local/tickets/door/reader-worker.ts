import { BarcodeDetector, prepareZXingModule } from 'barcode-detector/ponyfill';
import { DECODER } from './decoder';

/** A code in a picture, with its corners as fractions of the picture's size. */
export interface FoundCode {
  text: string;
  corners: [x: number, y: number][];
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
    const corners = found?.cornerPoints.map(({ x, y }): [number, number] => [x / width, y / height]) ?? [];
    postMessage(found ? ({ text: found.rawValue, corners } satisfies FoundCode) : null);
  });
}

start().then(
  () => postMessage(true),
  () => postMessage(false),
);
