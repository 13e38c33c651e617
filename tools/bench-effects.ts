import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { chromium } from '@playwright/test';
import { filmFace } from '../tests/publish/drawn-face';
import { bundle } from '../tests/support/bundle';
import { startServer } from '../tests/support/server';
import { ensureBrowser } from './browser';
import { buildClient } from './build';

/**
 * What the camera's effects cost a page for each frame of 720 x 1280, by family: the time of our own script. Drawing is
 * left out, because here the processor does it in place of a graphics card. Targets: 4 ms in the median, 8 ms with a face.
 */
const measure = `
  import { VoraleLiveEffects } from './publish/effects';

  const leaveOut = (context, ...names) => names.forEach((name) => { context.prototype[name] = () => {}; });

  async function timeFrames(video, id) {
    const engine = new VoraleLiveEffects.Engine(video);
    engine.setEffect(id);
    const times = [];
    for (let i = 0; i < 40; i++) {
      const now = await new Promise(requestAnimationFrame);
      const start = performance.now();
      engine.renderFrame(now);
      times.push(performance.now() - start);
    }
    engine.destroy();
    return times;
  }

  window.measure = async (tipo, webgl) => {
    const video = document.querySelector('video');
    video.srcObject ??= await navigator.mediaDevices.getUserMedia({ video: true });
    await video.play();
    leaveOut(CanvasRenderingContext2D, 'drawImage', 'fill', 'stroke', 'fillRect', 'fillText', 'clearRect');
    leaveOut(WebGLRenderingContext, 'texImage2D', 'drawArrays');
    const { getContext } = HTMLCanvasElement.prototype;
    if (!webgl) HTMLCanvasElement.prototype.getContext = function (kind) { return kind === 'webgl' ? null : getContext.call(this, kind); };
    const times = [];
    for (const effect of VoraleLiveEffects.catalogo) if (effect.tipo === tipo) times.push(...(await timeFrames(video, effect.id)));
    HTMLCanvasElement.prototype.getContext = getContext;
    times.sort((a, b) => a - b);
    return [0.5, 0.95].map((share) => times[Math.floor(share * times.length)].toFixed(1));
  };`;

const families = {
  'colour filters': ['gl_cor', true],
  'the same without WebGL': ['gl_cor', false],
  beauty: ['beleza', true],
  'make-up': ['maquiagem', true],
  accessories: ['acessorio', true],
  particles: ['particulas', true],
};

await buildClient();
const folder = 'test-results/bench-effects';
mkdirSync(folder, { recursive: true });
writeFileSync(`${folder}/face.mjpeg`, await filmFace(720));
const server = await startServer({ DATA_DIR: folder, DEMO: '0' });
const camera = [
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
  `--use-file-for-fake-video-capture=${folder}/face.mjpeg`,
];
const browser = await chromium.launch({ executablePath: ensureBrowser(), args: camera });
try {
  const page = await browser.newPage({ baseURL: server.url });
  await page.route('**/camera', (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html><video muted></video>' }));
  await page.goto('/camera');
  await page.evaluate(await bundle(measure));
  for (const [name, [tipo, webgl]] of Object.entries(families)) {
    const [median, most] = await page.evaluate<string[]>(`measure('${tipo}', ${webgl})`);
    console.log(`${name}: ${median} ms of script for a frame, 95 % within ${most} ms`);
  }
} finally {
  await browser.close();
  await server.stop();
  rmSync(folder, { recursive: true, force: true });
}
