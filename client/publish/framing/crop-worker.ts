import { type Crop, centerCrop } from './geometry';

export interface CropRequest {
  photo: Blob;
  /** The region, or a format to which the photo is cropped at its centre. */
  crop: Crop | string;
  quality: number;
}

// A worker, because a large photo would block the page for a third of a second.
addEventListener('message', async ({ data }) => postMessage(await draw(data).catch(() => null)));

async function draw({ photo, crop: requested, quality }: CropRequest) {
  const picture = await createImageBitmap(photo);
  const crop = typeof requested === 'string' ? centerCrop(picture, requested) : requested;
  const canvas = new OffscreenCanvas(crop.output.width, crop.output.height);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.imageSmoothingQuality = 'high';
  context.fillStyle = '#fff'; // a JPEG has no transparency, and would show it black
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(picture, crop.x, crop.y, crop.width, crop.height, 0, 0, canvas.width, canvas.height);
  return canvas.convertToBlob({ type: 'image/jpeg', quality });
}
