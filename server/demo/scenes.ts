import sharp from 'sharp';
import { storeMedia } from '../media/media';
import type { Drawing } from './scenes/brushes';

/** A drawing as a picture, `width` pixels wide. */
export const render = ({ width, height, art }: Drawing, pixels: number) =>
  sharp(
    Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" width="${pixels}" height="${(pixels / width) * height}">${art}</svg>`,
    ),
  );

/**
 * Keeps a drawing as a photo of the town and gives its key. The scenes are in scenes/: `keepScene(sofa({ color: '#8d5aa8' }))`,
 * with the folder that the photo is for when it is not a post's.
 */
export async function keepScene(drawing: Drawing, folder = 'fotos') {
  const photo = await render(drawing, Math.min(1080, (1080 * drawing.width) / drawing.height))
    .flatten()
    .png({ compressionLevel: 1 })
    .toBuffer();
  return (await storeMedia(photo, folder)).key;
}
