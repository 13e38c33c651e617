import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import sharp from 'sharp';
import type { VoraleLiveEffects } from '../../client/publish/effects';
import { photographPath } from '../../tools/photographs';
import { bundle } from '../support/bundle';
import { expect, test } from '../support/fixtures';
import type { findWrongColours } from './colours';
import { filmFace } from './drawn-face';
import { openStoryCamera } from './steps';

const film = join(process.env.TEST_FOLDER as string, `face-${process.env.TEST_WORKER_INDEX}.mjpeg`);

test.use({
  launchOptions: async ({ launchOptions }, use) =>
    use({ ...launchOptions, args: [...(launchOptions.args ?? []), `--use-file-for-fake-video-capture=${film}`] }),
});

test.beforeAll(async () => {
  mkdirSync(process.env.TEST_FOLDER as string, { recursive: true });
  writeFileSync(film, await filmFace(360));
});

declare const window: Window & {
  VoraleLiveEffects: typeof VoraleLiveEffects;
  findWrongColours: typeof findWrongColours;
  /** What the browser's own face detector finds. */
  faces: { boundingBox: DOMRectInit & { x: number; y: number; width: number; height: number } }[];
  engine: InstanceType<typeof VoraleLiveEffects.Engine>;
  /** The middle of all pixels of the picture that have a colour. */
  middleOf(colour: 'gold' | 'blue'): { x: number; y: number };
};

/** Opens a page of the town that holds nothing but the effects. */
async function openPage(page: Page, more = '') {
  await page.route('**/camera', (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html><video muted></video><main>' }));
  await page.goto('/camera');
  await page.evaluate(await bundle(`import './publish/effects'; ${more}`));
}

/** Starts the camera with effects. */
async function openCamera(page: Page) {
  await openPage(page);
  await page.evaluate(async () => {
    const video = document.querySelector('video') as HTMLVideoElement;
    video.srcObject = await navigator.mediaDevices.getUserMedia({ video: true });
    await video.play();
    const { engine } = window.VoraleLiveEffects.criar(video, document.querySelector('main'));
    document.body.append(engine.canvas);
    const is = {
      gold: ([r = 0, g = 0, b = 0]: Uint8ClampedArray) => r > 170 && g > 130 && b < 70,
      blue: ([r = 0, g = 0, b = 0]: Uint8ClampedArray) => b > 150 && g < 120 && r < 60,
    };
    window.engine = engine;
    window.middleOf = (colour) => {
      const { width, height } = engine.canvas;
      const { data } = (engine.canvas.getContext('2d') as CanvasRenderingContext2D).getImageData(0, 0, width, height);
      const found = { x: 0, y: 0, count: 0 };
      for (let i = 0; i < data.length; i += 16) {
        if (!is[colour](data.subarray(i, i + 3))) continue;
        found.x += (i / 4) % width;
        found.y += Math.floor(i / 4 / width);
        found.count++;
      }
      return { x: Math.round(found.x / found.count), y: Math.round(found.y / found.count) };
    };
  });
}

test('glasses sit on the eyes and follow them, also in a mirrored picture; only they ask for the face detector', async ({ guest }) => {
  const { page } = await guest();
  const asked: string[] = [];
  page.on('request', (request) => asked.push(new URL(request.url()).pathname));
  await openCamera(page);
  await page.evaluate(() => window.engine.setEffect('vintage'));
  await page.evaluate(() => window.engine.capturarFoto());
  expect(asked.filter((path) => path.startsWith('/vendor/'))).toEqual([]);

  await page.evaluate(() => window.engine.setEffect('oculos_retro'));
  for (const mirror of [false, true]) {
    await page.evaluate((on) => window.engine.setMirror(on), mirror);
    for (const side of ['left', 'right']) {
      await expect(async () => {
        const [glasses, shirt] = await page.evaluate(() => [window.middleOf('gold'), window.middleOf('blue')] as const);
        expect(shirt.x < 180 ? 'left' : 'right').toBe(side);
        expect(Math.abs(glasses.x - shirt.x)).toBeLessThan(12);
        expect(Math.abs(glasses.y - 280)).toBeLessThan(12);
      }).toPass();
    }
  }
  expect(asked.filter((path) => path.startsWith('/vendor/'))).toEqual(['/vendor/pico/pico.js', '/vendor/pico/facefinder']);
  await page.evaluate(() => window.engine.destroy());
  await expect.poll(() => page.workers()).toEqual([]);
});

test('glasses and lipstick find their place on a real photograph, and a picture without a face moves nothing', async ({ guest }) => {
  const { page } = await guest();
  await openPage(page);
  const portrait = sharp(photographPath('astronaut.png'));
  const cases = [
    { picture: sharp(photographPath('chelsea.png')).resize(288, 512), effect: 'oculos_aviador', center: undefined },
    { picture: portrait.clone().extract({ left: 30, top: 0, width: 288, height: 512 }), effect: 'oculos_aviador', center: [194, 102] },
    { picture: portrait.clone().extract({ left: 150, top: 0, width: 288, height: 512 }), effect: 'oculos_aviador', center: [74, 102] },
    { picture: portrait.clone().extract({ left: 120, top: 0, width: 288, height: 512 }), effect: 'labios_ruby', center: [103, 147] },
  ];
  for (const { picture, effect, center } of cases) {
    const found = await page.evaluate(
      async ({ bytes, effect }) => {
        const source = Object.assign(document.createElement('canvas'), { width: 288, height: 512 });
        const video = document.querySelector('video') as HTMLVideoElement;
        video.srcObject = source.captureStream();
        source.getContext('2d')?.drawImage(await createImageBitmap(new Blob([new Uint8Array(bytes)])), 0, 0);
        await video.play();
        const { engine } = window.VoraleLiveEffects.criar(video);
        engine.setEffect(effect);
        // The detector's first message says that it is ready; each later one answers a frame.
        let messages = 0;
        await new Promise<void>((resolve) => engine.tracker.pico?.addEventListener('message', () => ++messages === 3 && resolve()));
        engine.renderFrame(0);
        engine.destroy();
        if (engine.tracker.ultimaDeteccao < 0) return;
        const { data } = (engine.overlay.getContext('2d') as CanvasRenderingContext2D).getImageData(0, 0, 288, 512);
        const drawn = Array.from({ length: 288 * 512 }, (_, i) => i).filter((i) => data[4 * i + 3]);
        return [drawn.map((i) => i % 288), drawn.map((i) => i / 288)].map((all) => all.reduce((a, b) => a + b) / all.length);
      },
      { bytes: [...(await picture.jpeg().toBuffer())], effect },
    );
    expect(found, effect).toEqual(center?.map((pixels) => expect.closeTo(pixels, -1))); // within 5 px
  }
});

test('colour filters turn each colour into the one that their formulas say, and have simple substitutes without WebGL', async ({
  guest,
}) => {
  const { page } = await guest();
  await openPage(page, `import { findWrongColours } from '../tests/publish/colours'; Object.assign(window, { findWrongColours })`);
  for (const webgl of ['there', 'lost', 'missing'] as const)
    expect(await page.evaluate((state) => window.findWrongColours(state), webgl), webgl).toEqual([]);
});

test('photos and recordings show what the preview shows, and recordings have the sound of the camera', async ({ guest }) => {
  const { page } = await guest();
  await openPage(page);
  const { preview, photo, film, sameSound } = await page.evaluate(async () => {
    // Red at the left and blue at the right, before a front camera.
    const source = Object.assign(document.createElement('canvas'), { width: 320, height: 240, videoWidth: 320, videoHeight: 240 });
    const context = source.getContext('2d') as CanvasRenderingContext2D;
    for (const [x, colour] of ['red', 'blue'].entries()) {
      context.fillStyle = colour;
      context.fillRect(160 * x, 0, 160, 240);
    }
    const { engine } = window.VoraleLiveEffects.criar(source as unknown as HTMLVideoElement);
    engine.setMirror(true);
    engine.setEffect('vintage');

    const video = document.querySelector('video') as HTMLVideoElement;
    const camera = await navigator.mediaDevices.getUserMedia({ audio: true });
    const stream = engine.obterStreamProcessado(camera) as MediaStream;
    video.srcObject = stream;
    await video.play();
    const colours = (picture: CanvasImageSource) => {
      const sample = new OffscreenCanvas(320, 240).getContext('2d') as OffscreenCanvasRenderingContext2D;
      sample.drawImage(picture, 0, 0);
      return [80, 240].flatMap((x) => [...sample.getImageData(x, 120, 1, 1).data]);
    };
    const photo = await createImageBitmap((await engine.capturarFoto()) as Blob);
    const sameSound = stream.getAudioTracks()[0] === camera.getAudioTracks()[0];
    return { preview: colours(engine.canvas), photo: colours(photo), film: colours(video), sameSound };
  });
  expect(preview[2]).toBeGreaterThan(preview[0] as number); // blue is at the left now
  for (const picture of [photo, film])
    for (const [i, value] of picture.entries()) expect(Math.abs(value - (preview[i] as number))).toBeLessThan(8);
  expect(sameSound).toBe(true);
});

test('the face detector of the browser goes first; ours comes when it fails, and without either the effect stays where it was', async ({
  guest,
}) => {
  const { page } = await guest();
  const asked: string[] = [];
  await page.route('**/vendor/pico/**', (route) => {
    asked.push(route.request().url());
    return route.abort();
  });
  await page.addInitScript(() => {
    window.faces = [{ boundingBox: { x: 60, y: 300, width: 100, height: 200 } }];
    window.FaceDetector = class {
      async detect() {
        return window.faces;
      }
    };
  });
  await openCamera(page);
  await page.evaluate(() => window.engine.setEffect('oculos_retro'));
  const offPlace = () => page.evaluate(() => Math.abs(window.middleOf('gold').x - 110));
  await expect.poll(offPlace).toBeLessThan(5);
  expect(asked).toEqual([]);

  await page.evaluate(() => {
    window.faces = [];
  });
  await expect.poll(() => asked.length).toBe(1);
  expect(await offPlace()).toBeLessThan(5);
});

test('people choose an effect and how strong it is, also by keyboard', async ({ guest }) => {
  const { page } = await guest();
  await openCamera(page);
  const now = () => page.evaluate(() => [window.engine.activeEffectId, window.engine.intensity]);
  const strength = page.getByRole('slider', { name: 'Intensidade' });
  await expect(page.getByRole('tabpanel', { name: 'Para você' }).getByRole('button', { pressed: true })).toHaveText(/Original/);
  await expect(strength).toBeHidden();

  await page.getByRole('tab', { name: 'Para você' }).focus();
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('ArrowRight');
  await page.getByRole('tabpanel', { name: 'Filtros' }).getByRole('button', { name: 'P&B Clássico' }).press('Enter');
  expect(await now()).toEqual(['preto_branco', 0.9]);
  await expect(strength).toHaveValue('90');
  await strength.press('ArrowLeft');
  expect(await now()).toEqual(['preto_branco', 0.89]);
  await expect(page.getByText('89%')).toBeVisible();

  await page.getByRole('tab', { name: 'Para você' }).click();
  await expect(page.getByRole('button', { pressed: true })).toHaveCount(0);
  await page.getByRole('button', { name: 'Original' }).click();
  await expect(strength).toBeHidden();
  expect(await now()).toEqual(['normal', 1]);
});

test('a story keeps the effect that was chosen in its camera', async ({ someone }) => {
  const { page } = await someone('Ana');
  await page.goto('/');
  await openStoryCamera(page);
  const camera = page.getByRole('dialog', { name: 'Câmera do Vovovo' });
  await camera.getByRole('tab', { name: 'Filtros' }).click();
  await camera.getByRole('button', { name: 'P&B Clássico' }).click();
  await camera.getByRole('slider', { name: 'Intensidade' }).press('End');
  await camera.getByRole('button', { name: 'Capturar' }).click();

  const photo = page.getByRole('dialog', { name: 'Postar para o Vovovo' }).locator('img').first();
  await expect(photo).toBeVisible();
  const mostColour = await photo.evaluate(async (image: HTMLImageElement) => {
    await image.decode();
    const context = new OffscreenCanvas(360, 640).getContext('2d') as OffscreenCanvasRenderingContext2D;
    context.drawImage(image, 0, 0);
    const { data } = context.getImageData(0, 0, 360, 640);
    return data.reduce((most, red, i) => (i % 4 ? most : Math.max(most, Math.abs(red - (data[i + 2] as number)))), 0);
  });
  expect(mostColour).toBeLessThan(8); // her shirt is blue
});
