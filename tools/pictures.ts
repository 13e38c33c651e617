import { spawnSync } from 'node:child_process';
import sharp, { type OverlayOptions } from 'sharp';

/**
 * `node tools/run.mjs pictures` takes the README's pictures anew, from the screens that the tests open in the demo town. The
 * system needs a font with emoji.
 */
const ROWS = {
  feed: ['feed-feed-1280-light', 'feed-feed-390-dark'],
  phones: [
    'conversations-direct-messages-390-light',
    'market-listing-390-light',
    'trazi-driver-found-390-light',
    'radio-radio-on-a-free-channel-390-dark',
    'vovovo-deck-390-light',
    'local/tickets-ticket-valid-390-light',
  ],
  desks: ['trazi-followed-ride-at-a-desk-1280-light', 'admin-audience-1280-light'],
};
const SCREENS = 'feed|direct messages|listing|driver found|radio on a free channel|deck|ticket, valid|followed ride at a desk|audience';

const FOLDER = 'dist/pictures';
const HEIGHT = 800;
const GAP = 32;
const CORNER = 28;
/** Twice what a page shows of them. */
const MAX_WIDTH = 1760;

const options = ['tools/run.mjs', 'test', 'screens', '--grep', `screen: (${SCREENS})$`];
const { status } = spawnSync(process.execPath, options, { stdio: 'inherit', env: { ...process.env, SCREENSHOTS: FOLDER } });
if (status !== 0) process.exit(1);
for (const [name, pictures] of Object.entries(ROWS)) await joinInRow(name, pictures);

async function joinInRow(name: string, pictures: string[]) {
  const row: OverlayOptions[] = [];
  let left = 0;
  for (const picture of pictures) {
    const { data, info } = await sharp(`${FOLDER}/${picture}.png`)
      .resize({ height: HEIGHT })
      .ensureAlpha()
      .toBuffer({ resolveWithObject: true });
    const shape = Buffer.from(`<svg><rect width="${info.width}" height="${HEIGHT}" rx="${CORNER}"/></svg>`);
    const rounded = sharp(data).composite([{ input: shape, blend: 'dest-in' }]);
    row.push({ input: await rounded.toBuffer(), left, top: 0 });
    left += info.width + GAP;
  }
  const canvas = { width: left - GAP, height: HEIGHT, channels: 4, background: { r: 0, g: 0, b: 0, alpha: 0 } } as const;
  const joined = await sharp({ create: canvas }).composite(row).png().toBuffer();
  await sharp(joined).resize({ width: MAX_WIDTH, withoutEnlargement: true }).webp({ quality: 80 }).toFile(`docs/${name}.webp`);
}
