import { type Cut, cutOfMiddle } from './frame';

export interface Order {
  photo: Blob;
  /** What to cut out, or a format whose middle is taken. */
  cut: Cut | string;
  quality: number;
}

/** Runs on a thread of its own: a large photo would hold up the page for a third of a second. */
addEventListener('message', async ({ data }) => postMessage(await draw(data).catch(() => null)));

async function draw({ photo, cut: wanted, quality }: Order) {
  const picture = await createImageBitmap(photo);
  const cut = typeof wanted === 'string' ? cutOfMiddle(picture, wanted) : wanted;
  const canvas = new OffscreenCanvas(cut.output.width, cut.output.height);
  const pen = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  pen.imageSmoothingQuality = 'high';
  pen.fillStyle = '#fff'; // a JPEG has no transparency, and would show it black
  pen.fillRect(0, 0, canvas.width, canvas.height);
  pen.drawImage(picture, cut.x, cut.y, cut.width, cut.height, 0, 0, canvas.width, canvas.height);
  return canvas.convertToBlob({ type: 'image/jpeg', quality });
}
