import type { FrameLocator, Page } from '@playwright/test';
import { DAY_MS } from '../../common/time';
import { expect, test } from '../support/fixtures';
import { withWebRtc } from '../support/sound';
import { giveDevices } from './devices';
import { createProgramme, openProgramme, slotOf } from './programme';
import { colourAt, download, loudnessOf, readHead } from './recordings';

test.use(withWebRtc);
test.slow(); // a busy machine encodes few frames

const DEVICES = { Ana: { colour: '#0000ff', hertz: 500 }, Beto: { colour: '#ff0000', hertz: 1500 } };
/** A tone that is there is far above it, and one that is not far below. */
const AUDIBLE_DB = -45;

async function startRecording(page: Page | FrameLocator, seconds: number) {
  await page.locator('#gravar').click();
  await expectRecording(page, seconds);
}

/** It has been recording for so long. */
async function expectRecording(page: Page | FrameLocator, seconds: number) {
  const shown = async () => Number((await page.locator('#tempo').textContent())?.slice(-2));
  await expect.poll(shown, { timeout: 30_000 }).toBeGreaterThanOrEqual(seconds);
}

const expectFile = (notice: ReturnType<Page['locator']>) => expect(notice).toContainText('Gravação pronta');

async function takeToAir(page: Page, name: string) {
  const slot = slotOf(page, name);
  await expect.poll(() => slot.locator('video').evaluate((video: HTMLVideoElement) => video.videoWidth)).toBeGreaterThan(0);
  await slot.dblclick();
  await expect(page.locator('#statusPalco')).toHaveText(/ no ar$/);
}

/** Whom a file shows and lets hear. */
function readProgramme(file: string) {
  const [red = 0, , blue = 0] = colourAt(file, 3);
  return {
    onAir: Math.max(red, blue) < 200 ? 'nobody' : red > blue ? 'Beto' : 'Ana',
    heard: Object.entries(DEVICES).flatMap(([name, { hertz }]) => (loudnessOf(file, hertz) > AUDIBLE_DB ? name : [])),
  };
}

test('the file is the programme: the camera on air, and the open microphones', { tag: '@long' }, async ({ someone }) => {
  const [ana, beto] = await Promise.all([someone('Ana'), someone('Beto')]);
  await Promise.all([giveDevices(ana, DEVICES.Ana), giveDevices(beto, DEVICES.Beto)]);
  const { page } = ana;
  await beto.page.goto(await openProgramme(page, 'Piloto'));
  await beto.page.getByRole('button', { name: 'Entrar no estúdio →' }).click();
  await page.locator('#permImagem').click();
  await page.locator('#permAudio').click();

  await takeToAir(page, 'Beto');
  await startRecording(page, 6);
  await page.locator('#gravar').click();
  await expectFile(page.locator('#avisoDir'));
  const first = await download(page, '#baixar');
  expect(first.name).toMatch(/^vorale-estudio-[A-Z0-9]{6}-\d{4}(-\d\d){4}\.webm$/);
  const { size, seconds } = readHead(first.path);
  expect(size).toBe('1280x720');
  expect(seconds, 'it can be wound').toBeGreaterThan(5);
  expect(readProgramme(first.path)).toEqual({ onAir: 'Beto', heard: ['Ana', 'Beto'] });

  await page.locator('#microfones li', { hasText: 'Beto' }).getByRole('button').click();
  await takeToAir(page, 'você');
  await startRecording(page, 6);
  await page.locator('#gravar').click();
  await expectFile(page.locator('#avisoDir'));
  const second = await download(page, '#baixar');
  expect(readProgramme(second.path)).toEqual({ onAir: 'Ana', heard: ['Ana'] });
});

test('no recording is lost with its room, with its recorder or with the tab', { tag: '@long' }, async ({ someone }) => {
  const ana = await someone('Ana');
  const { page, context } = ana;
  await giveDevices(ana, DEVICES.Ana);
  await context.addInitScript(() => {
    const { start } = MediaRecorder.prototype;
    MediaRecorder.prototype.start = function (slice) {
      this.addEventListener('dataavailable', ({ data }) => data.size && Object.assign(window, { recorder: this }));
      start.call(this, slice);
    };
  });
  const notice = page.locator('#aviso');
  const closeTab = async () => {
    const question = page.waitForEvent('dialog');
    await page.close({ runBeforeUnload: true });
    const dialog = await question;
    expect(dialog.type()).toBe('beforeunload');
    await dialog.dismiss();
  };

  await openProgramme(page, 'Piloto');
  await page.locator('#permImagem').click();
  await page.locator('#gravar').click();
  await expect(page.locator('#statusPalco'), 'alone, she is in the picture').toHaveText('Ana no ar');
  await expectRecording(page, 1);
  await closeTab();
  await page.locator('#sairDir').click();
  await expectFile(notice);
  await expect(page.locator('#listaGravacoes')).toContainText('Piloto');
  await closeTab();
  for (const why of ['the first time', 'again, if that has failed'])
    expect(readHead((await download(page, '#baixarInicio')).path).seconds, why).toBeGreaterThan(0);

  await openProgramme(page, 'Segundo');
  await page.locator('#permImagem').click();
  await page.locator('#gravar').dblclick();
  await expectRecording(page, 1);
  await expect.poll(() => page.evaluate('window.recorder?.state')).toBe('recording');
  await page.evaluate('recorder.stop()');
  await expectFile(page.locator('#avisoDir'));
  await expect(page.locator('#gravar')).toHaveText('Gravar');
  const isRecording = async () => (await (await context.request.get('/api/estudio/salas')).json()).salas[0].gravando;
  await expect.poll(isRecording).toBe(false);

  const [replaced] = await Promise.all([page.waitForEvent('download'), startRecording(page, 1)]);
  expect(readHead(await replaced.path()).seconds, 'the next recording saves the one before').toBeGreaterThan(0);
  await context.route('**/api/estudio/salas/*?desde=*', (route) => route.fulfill({ status: 404, json: {} }));
  await expectFile(notice);
  await expect(notice).toContainText('A sala foi encerrada ou expirou.');
  expect(readHead((await download(page, '#baixarInicio')).path).seconds).toBeGreaterThan(0);
});

test('whoever stops before a busy device has its first frame still gets a file', { tag: '@long' }, async ({ someone }) => {
  const ana = await someone('Ana');
  const { page } = ana;
  await giveDevices(ana, DEVICES.Ana);
  await openProgramme(page, 'Piloto');
  await page.locator('#permImagem').click();
  await page.evaluate(() => {
    const { captureStream } = HTMLCanvasElement.prototype;
    HTMLCanvasElement.prototype.captureStream = function (rate) {
      const stage = captureStream.call(this, rate);
      const late = new MediaStreamTrackGenerator({ kind: 'video' });
      for (const track of stage.getVideoTracks())
        setTimeout(() => new MediaStreamTrackProcessor({ track }).readable.pipeTo(late.writable).catch(() => {}), 11_000);
      return new MediaStream([late]);
    };
  });
  await page.locator('#gravar').click();
  await page.waitForTimeout(6000);
  await expect(page.locator('#tempo')).toHaveText('00:00');
  await page.locator('#gravar').click();
  await expectFile(page.locator('#avisoDir'));
});

test('a recording outlives a tab that crashes, and a download that may have failed', async ({ someone }) => {
  const ana = await someone('Ana');
  const { context } = ana;
  await giveDevices(ana, DEVICES.Ana);
  await context.addInitScript(() => {
    if (!globalThis.Cache) return; // about:blank
    const { put } = Cache.prototype; // on a slow disk
    Cache.prototype.put = async function (...args) {
      await new Promise((resolve) => setTimeout(resolve, 4000));
      return put.apply(this, args);
    };
  });
  const crash = async (page: Page) => {
    const crashed = page.waitForEvent('crash');
    page.goto('chrome://crash').catch(() => {});
    await crashed;
    const next = await context.newPage();
    await next.goto('/estudio/');
    await expect(next.locator('#aviso')).toContainText('Uma gravação não foi salva');
    await expect(next.locator('#listaGravacoes tr')).toHaveCount(1);
    return next;
  };

  await openProgramme(ana.page, 'Piloto');
  await ana.page.locator('#permImagem').click();
  await startRecording(ana.page, 16);
  const page = await crash(await crash(ana.page));
  const { name, path } = await download(page, '#baixarInicio');
  expect(name).toMatch(/^vorale-estudio-[A-Z0-9]{6}-/);
  const { seconds } = readHead(path);
  expect(seconds, 'it can be wound, and only the last seconds are missing').toBeGreaterThan(6);

  const kept = () => page.evaluate(async () => (await (await caches.open('vorale-envios')).keys()).map(({ url }) => url));
  await expect.poll(kept).toContainEqual(expect.stringMatching(/baixada/));
  await page.reload();
  expect(readHead((await download(page, '#baixarInicio')).path).seconds).toBe(seconds);
  await expect(page.locator('#aviso')).toBeEmpty();
  await page.goto('/');
  await page.getByRole('button', { name: 'Sair', exact: true }).click();
  await expect(page.getByRole('link', { name: 'Cadastre-se' }), 'without a question').toBeVisible();
  expect(await kept()).toEqual([]);
});

test('a recording that is saved days later still stays for a while, or until it is removed from the list', async ({ someone }) => {
  const { page, user } = await someone('Ana');
  const put = (daysAgo: number, piece: number) =>
    page.evaluate(
      async ([folder, piece]) => {
        const headers = { 'X-About': encodeURIComponent(JSON.stringify({ codigo: 'ABC234', titulo: 'Piloto' })) };
        await (await caches.open('vorale-envios')).put(folder + piece, new Response('chunk', { headers }));
      },
      [`/gravacao/${user.sub}/${Date.now() - daysAgo * DAY_MS}/`, piece] as const,
    );
  const kept = () => page.evaluate(async () => (await (await caches.open('vorale-envios')).keys()).map(({ url }) => url.split('/').at(-1)));
  await page.goto('/api/session'); // no script of ours runs there
  await put(6, 7);
  await put(5, 0);
  await page.goto('/estudio/');
  await expect(page.locator('#aviso')).toContainText('Uma gravação não foi salva');
  await download(page, '#baixarInicio');
  await expect.poll(kept).toEqual(['0', expect.stringContaining('baixada')]);

  await put(4, 7);
  await page.goto('/');
  await expect.poll(kept, 'the app has tidied up').not.toContain('7');
  expect(await kept()).toContain('0');

  await page.evaluate(() => localStorage.clear()); // as a killed browser forgets the last minute of it
  await page.goto('/estudio/');
  await download(page, '#baixarInicio');
  await page.reload();
  await expect(page.locator('#baixarInicio')).toBeVisible();
  await page.getByRole('button', { name: 'Piloto' }).click();
  await page.getByRole('button', { name: 'Remover' }).click();
  await expect.poll(kept).toEqual([]);
  await expect(page.locator('#baixarInicio')).toBeHidden();
});

test('a recording in the main page outlives a sign-out, here and in another tab', async ({ someone }) => {
  const ana = await someone('Ana');
  const { page, context } = ana;
  await giveDevices(ana, DEVICES.Ana);
  const signOut = (tab: Page) => tab.getByRole('button', { name: 'Sair', exact: true }).click();
  const studio = page.frameLocator('#estudioFrame');
  await page.goto('/estudio');
  await createProgramme(studio, 'Piloto');
  await studio.locator('#permImagem').click();
  await startRecording(studio, 1);

  await signOut(page);
  await expect(page.getByRole('dialog')).toContainText('A gravação se perde.');
  await page.getByRole('button', { name: 'Terminar antes' }).click();
  expect((await (await context.request.get('/api/session')).json()).user).toMatchObject({ name: 'Ana' });

  const question = page.waitForEvent('dialog');
  const other = await context.newPage();
  await other.goto('/');
  await signOut(other);
  await other.getByRole('button', { name: 'Sair agora' }).click();
  await (await question).dismiss();
  await studio.locator('#gravar').click();
  await expectFile(studio.locator('#avisoDir'));
  const [file] = await Promise.all([page.waitForEvent('download'), studio.locator('#baixar').click()]);
  expect(readHead(await file.path()).seconds).toBeGreaterThan(0);
  await expect(page.getByRole('link', { name: 'Entrar' }).first(), "then the page is a guest's").toBeVisible();
});
