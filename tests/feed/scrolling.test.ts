import { readFileSync } from 'node:fs';
import type { Locator } from '@playwright/test';
import { clip, photo } from '../support/files';
import { expect, publish, test } from '../support/fixtures';

const phone = { viewport: { width: 390, height: 700 } };

test('cards far away give up what they hold, and come back where and as they were left', async ({ someone }) => {
  const ana = await someone('Ana');
  const first = await publish(ana, { body: 'A mais antiga' });
  const imageKeys = [await photo(ana.context.request, 600, 400, 'red')];
  for (let i = 1; i < 100; i++) await publish(ana, { body: `Recado ${i}.${'\nda rua'.repeat(i % 5)}`, ...(i === 75 && { imageKeys }) });
  const { page } = await someone('Beto', phone);
  await page.goto('/');
  const scrollTo = (card: Locator, step: number) =>
    expect(async () => {
      await page.mouse.wheel(0, step);
      await expect(card).toBeInViewport({ timeout: 100 });
    }).toPass({ intervals: [0] });
  const card = page.getByRole('article').filter({ hasText: 'Recado 75.' });
  const place = () => card.evaluate((one) => Math.round(one.getBoundingClientRect().top + scrollY));
  await scrollTo(card, 600);
  await card.getByRole('button', { name: 'Curtir' }).click();
  await card.getByRole('button', { name: 'Curtir' }).blur();
  const before = await place();
  await page.evaluate(`void (window.picture = new WeakRef(document.querySelector('.photos img')))`);

  await scrollTo(page.locator(`[data-post-id="${first}"]`), 600);
  await expect(page.getByText('Recado 75.')).toHaveCount(0);
  await expect.poll(() => page.requestGC().then(() => page.evaluate('!picture.deref()'))).toBe(true);

  await page.evaluate('void (window.requestIdleCallback = () => 1)'); // a slow phone has no time to spare on the way back
  await scrollTo(card, -600);
  await expect.poll(() => card.getByAltText('Imagem do post').evaluate((one: HTMLImageElement) => one.naturalWidth)).toBeGreaterThan(0);
  expect(await place()).toBe(before);
  await expect(card.getByRole('button', { name: 'Curtir' })).toHaveAttribute('aria-pressed', 'true');
  await card.getByRole('button', { name: 'Curtir' }).click();
  await expect(card.getByRole('button', { name: 'Curtir' })).toHaveAttribute('aria-pressed', 'false');
});

test('a clip that flies by loads nothing, and plays once the page stands', async ({ someone }) => {
  const ana = await someone('Ana');
  const image = { name: 'frevo.mp4', mimeType: 'video/mp4', buffer: readFileSync(clip('frevo.mp4', 2)) };
  const { key } = await (await ana.context.request.post('/api/upload', { multipart: { image, target: 'flash' } })).json();
  await publish(ana, { body: 'Frevo', videoKey: key });
  for (let i = 1; i <= 20; i++) await publish(ana, { body: `Recado ${i}.` });
  const { page } = await someone('Beto', phone);
  await page.clock.install();
  await page.goto('/');
  await expect(page.locator('#feed')).toHaveAttribute('aria-busy', 'false');

  // While the clock stands, the page cannot find out that the scrolling has ended.
  await page.clock.pauseAt(Date.now() + 10_000);
  const video = page.locator('#feed video');
  await expect(async () => {
    await page.mouse.wheel(0, 2000);
    await expect(video).toBeInViewport({ ratio: 0.9, timeout: 200 });
  }).toPass({ intervals: [0] });
  await expect(video).toHaveJSProperty('controls', false);
  await expect(video).toHaveJSProperty('paused', true);
  await expect(video).toHaveJSProperty('readyState', 0);

  await page.clock.resume();
  await expect(video).toHaveJSProperty('controls', true);
  await expect(video).toHaveJSProperty('paused', false);
});
