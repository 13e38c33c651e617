import { readFileSync } from 'node:fs';
import type { Locator, Route } from '@playwright/test';
import type { FeedPage } from '../../client/feed/records';
import { clip, photo } from '../support/files';
import { expect, publish, test } from '../support/fixtures';

const phone = { viewport: { width: 390, height: 700 } };

const scrollTo = (card: Locator, step: number) =>
  expect(async () => {
    await card.page().mouse.wheel(0, step);
    await expect(card).toBeInViewport({ timeout: 100 });
  }).toPass({ intervals: [0] });

test('cards far away give up what they hold, and come back where and as they were left', async ({ someone, account }) => {
  const ana = await account('Ana');
  const first = await publish(ana, { body: 'A mais antiga' });
  const imageKeys = [await photo(ana.context.request, 600, 400, 'red')];
  for (let i = 1; i < 100; i++) await publish(ana, { body: `Recado ${i}.${'\nda rua'.repeat(i % 5)}`, ...(i === 75 && { imageKeys }) });
  const { page } = await someone('Beto', phone);
  await page.goto('/');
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

  await card.getByRole('button', { name: 'Opções' }).click();
  for (const _ of ['choice', 'question']) await page.getByRole('button', { name: 'Bloquear autor' }).click();
  await expect(page.locator('#feed .card-post'), 'nor do the emptied ones come back').toHaveCount(0);
});

test('a clip that flies by loads nothing, and plays once the page stands', async ({ someone, account }) => {
  const ana = await account('Ana');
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

test('an emptied card keeps a vote that was answered meanwhile, and the position of its voice note', async ({ someone, account }) => {
  const ana = await account('Ana');
  const oldest = await publish(ana, { body: 'A mais antiga' });
  const poll = { question: 'Que cor?', options: ['Azul', 'Verde'] };
  for (let i = 1; i < 80; i++) await publish(ana, { body: `Recado ${i}.\n\n\nda rua`, ...(i === 55 && { poll }) });
  const { page, context } = await someone('Beto', phone);
  const path = clip('nota.mp4', 4);
  // Only the radio publishes voice notes, so the post with the poll is given one here.
  await context.route('**/media/nota.mp4', (route) => route.fulfill({ path, headers: { 'Accept-Ranges': 'bytes' } }));
  await context.route('**/api/feed?*cursor=*', async (route) => {
    const json: FeedPage = await (await route.fetch()).json();
    for (const post of json.posts) if (post.poll) Object.assign(post, { media_type: 'audio', image_r2_key: 'nota.mp4' });
    await route.fulfill({ json });
  });
  await page.goto('/');
  const card = page.getByRole('article').filter({ hasText: 'Recado 55.' });
  await scrollTo(card, 600);
  await card.locator('audio').evaluate((audio: HTMLAudioElement) => (audio.currentTime = 2));
  const held = new Promise<Route>((resolve) => void context.route('**/vote', resolve));
  await card.getByRole('button', { name: 'Verde' }).click();
  await card.getByRole('button', { name: 'Verde' }).blur();

  await scrollTo(page.locator(`[data-post-id="${oldest}"]`), 600);
  await expect(card).toHaveCount(0);
  const answered = page.waitForEvent('requestfinished', (request) => request.url().endsWith('/vote'));
  await (await held).continue();
  await answered;
  await scrollTo(card, -600);
  await expect.soft(card.getByRole('button', { name: '✅ Verde 100%' })).toBeAttached();
  await expect(card.locator('audio')).toHaveJSProperty('currentTime', 2);
});

test('going back finds the same card at the same height, for the keyboard too', async ({ someone, account }) => {
  const [ana, caio] = [await account('Ana'), await account('Caio')];
  const old = await publish(ana, { body: 'Muito falada' });
  await caio.context.request.post(`/api/posts/${old}/comments`, { data: { body: 'Mesmo' } });
  for (let i = 1; i <= 45; i++) await publish(ana, { body: `Recado ${i}.` });
  const { page } = await someone('Beto');
  await page.goto('/');
  await expect(page.locator('#feed')).toHaveAttribute('aria-busy', 'false');
  const card = page.locator('#feed').getByRole('article').filter({ hasText: 'Recado 36.' });
  await card.getByRole('link', { name: 'Comentar' }).focus();
  const top = () => card.evaluate((one) => one.getBoundingClientRect().top);
  const before = await top();
  const shift = async () => Math.abs((await top()) - before); // cards stand at fractions, and a page scrolls by whole pixels

  await page.keyboard.press('Enter');
  await expect(page).toHaveURL(/\/post\//);
  await page.goBack();
  await expect.soft(card.getByRole('link', { name: 'Comentar' })).toBeFocused();
  await expect.poll(shift).toBeLessThan(1);

  // The linked post is put above all others.
  await page.locator('#trending-list').getByRole('link', { name: 'Muito falada' }).first().click();
  await expect(page.locator('#feed .post-destaque')).toBeInViewport();
  await page.goBack();
  await expect.poll(shift).toBeLessThan(1);
});
