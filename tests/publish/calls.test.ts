import { readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { photographPath } from '../../tools/photographs';
import { connect, dial, press, readyToTalk } from '../conversations/calling';
import { expect, type Person, test } from '../support/fixtures';
import { openMicrophones, withWebRtc } from '../support/sound';
import { openStoryCamera, openStoryPicker } from './steps';

test.use(withWebRtc);

async function ring(caller: Person, callee: Person) {
  await dial(caller, callee);
  await callee.page.getByRole('button', { name: 'Atender' }).waitFor();
}

/** Fails when something covers the call. */
const decline = (page: Page) => page.getByRole('button', { name: 'Recusar' }).click({ timeout: 10_000 });

test('answering a call closes the camera', async ({ someone }) => {
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  await readyToTalk(ana, beto);
  await openStoryCamera(ana.page);
  await expect(ana.page.getByRole('button', { name: 'Capturar' })).toBeEnabled();
  await connect(beto, ana);
  await expect(ana.page.locator('#vovovo-camera-modal')).toHaveCount(0);
  expect(await openMicrophones(ana.page)).toBe(1);
});

test('a story that gets ready or is published while it rings does not cover the call', async ({ someone }) => {
  const [ana, beto, caio] = [await someone('Ana'), await someone('Beto'), await someone('Caio')];
  await readyToTalk(ana, beto, caio);
  const { page } = ana;
  const picker = await openStoryPicker(page);
  await ring(beto, ana);
  await picker.setFiles(photographPath('coffee.png'));
  await decline(page);

  await page.getByLabel('Idade (só 18+)').fill('25');
  await page.route('**/api/stories', (route) => ring(caio, ana).then(() => route.continue()));
  await press(page, '💘 Publicar no Vovovo');
  await page.getByRole('button', { name: 'Ver foto de você' }).waitFor();
  await decline(page);
  await expect(page.locator('#story-viewer')).toContainText('Ana (você)');
});

test('a story waits while it rings', async ({ someone }) => {
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  const media = { name: 'foto.png', mimeType: 'image/png', buffer: readFileSync(photographPath('coffee.png')) };
  for (const caption of ['um', 'dois', 'três', 'quatro'])
    await beto.context.request.post('/api/stories', { multipart: { media, caption } });
  await readyToTalk(ana, beto);
  const { page } = ana;
  const clock = () => page.locator('#sv-progress-bar').evaluate((bar) => bar.getAnimations()[0]?.playState);
  await page.getByRole('button', { name: 'Ver foto de Beto' }).click();
  await ring(beto, ana);
  await expect.poll(clock).toBe('paused');
  await decline(page);
  await expect.poll(clock).toBe('running');
});
