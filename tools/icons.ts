import { existsSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';

const ICON = 'client/assets/favicon.svg';
const PICTURE = 'docs/vorale.webp';

/**
 * Draws the app's icon in the sizes that devices ask for, and the picture that shows the app where it is offered: once, and
 * again when one of the sources has changed.
 */
export async function makeIcons(folder: string) {
  const last = join(folder, 'og-image.png');
  const changed = Math.max(...[ICON, PICTURE, fileURLToPath(import.meta.url)].map((file) => statSync(file).mtimeMs));
  if (existsSync(last) && statSync(last).mtimeMs > changed) return;

  const icon = readFileSync(ICON, 'utf8');
  const uncut = icon.replace(' rx="18"', ''); // for devices that give every icon a shape of their own
  const draw = (drawing: string, name: string, size: number) =>
    sharp(Buffer.from(drawing), { density: (72 * size) / 64 })
      .resize(size)
      .png()
      .toFile(join(folder, `${name}.png`));
  await Promise.all([
    draw(uncut, 'apple-touch-icon', 180),
    ...[192, 512].flatMap((size) => [draw(icon, `icon-${size}`, size), draw(uncut, `icon-maskable-${size}`, size)]),
  ]);
  await sharp(PICTURE).resize(1200, 630, { position: 'top' }).png({ palette: true }).toFile(last);
}
