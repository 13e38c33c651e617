import { readFileSync } from 'node:fs';
import type { APIRequestContext, Page } from '@playwright/test';
import sharp from 'sharp';
import type { Story, StoryGroup } from '../../client/publish/records';
import { clip } from '../support/files';
import { expect, type Person, test } from '../support/fixtures';
import { chooseStoryFile, openStoryCamera } from './steps';

const picture = (color: string) =>
  sharp({ create: { width: 360, height: 640, channels: 3, background: color } })
    .jpeg()
    .toBuffer();

const viewer = (page: Page) => page.getByRole('dialog', { name: 'Vovovo', exact: true });
const cardOf = (page: Page, name: string) => page.getByRole('button', { name: `Ver foto de ${name} no Vovovo` });

function isOnTop(element: Element) {
  const { left, top, width, height } = element.getBoundingClientRect();
  return document.elementFromPoint(left + width / 2, top + height / 2) === element;
}

/** Posts a story without tapping through the panel. */
async function postStory(request: APIRequestContext, { caption = '', age = 30 } = {}) {
  if (age) await request.post('/api/vovovo/profile', { data: { enabled: true, age } });
  const media = { name: 'foto.jpg', mimeType: 'image/jpeg', buffer: await picture('#0f766e') };
  const reply = await request.post('/api/stories', { multipart: { media, caption, city: 'recife-pe' } });
  expect(reply.ok(), await reply.text()).toBe(true);
}

test('people take a photo for a story, members see it, and guests find the way to the dating section', async ({ someone, guest }) => {
  const iara = await someone('Iara', { viewport: { width: 320, height: 568 } });
  await iara.page.goto('/');
  await openStoryCamera(iara.page);
  const camera = iara.page.getByRole('dialog', { name: 'Câmera do Vovovo' });
  await camera.getByRole('button', { name: 'Capturar' }).click();

  const panel = iara.page.getByRole('dialog', { name: 'Postar para o Vovovo' });
  await panel.getByPlaceholder('Legenda').fill('Chegando no ensaio');
  const publish = panel.getByRole('button', { name: 'Publicar no Vovovo' });
  for (const age of ['', '17', '18.5', '100']) {
    await panel.getByLabel('Idade (só 18+)').fill(age);
    await publish.click();
    await expect(iara.page.getByText('O Vovovo é só para maiores de 18. Informe sua idade no cartão.')).toBeVisible();
    await expect(panel.getByLabel('Idade (só 18+)')).toBeFocused();
    expect(await panel.getByLabel('Idade (só 18+)').evaluate(isOnTop), 'nothing covers it').toBe(true);
  }
  await panel.getByLabel('Idade (só 18+)').fill('25');
  await publish.click();
  await expect(viewer(iara.page)).toContainText('Iara (você)');
  await expect(viewer(iara.page)).toContainText('Chegando no ensaio');

  const beto = await someone('Beto');
  await beto.page.goto('/');
  await cardOf(beto.page, 'Iara').click();
  await expect(viewer(beto.page)).toContainText('Chegando no ensaio');
  await expect(viewer(beto.page).getByRole('img', { name: 'Chegando no ensaio' })).toBeVisible();

  const { page } = await guest();
  await page.goto('/');
  await page.getByRole('link', { name: 'Vovovo na Zazur' }).click();
  await expect(page.getByText('Entre na sua conta para ver fotos')).toBeVisible();
});

test('two people who send each other an arrow are a match, and can talk', async ({ someone }) => {
  const [clara, davi] = [await someone('Clara'), await someone('Davi')];
  await postStory(clara.context.request);
  await postStory(davi.context.request);

  await davi.page.goto('/');
  await cardOf(davi.page, 'Clara').click();
  const heart = viewer(davi.page).getByRole('button', { name: 'Curtir esta foto' });
  await heart.click();
  await expect(davi.page.getByText('❤️ Foto curtida!')).toBeVisible();
  await expect(heart).toContainText('1');
  const arrow = viewer(davi.page).getByRole('button', { name: '🏹 Flecha' });
  const sent = viewer(davi.page).getByRole('button', { name: '💘 Flechada' });
  await arrow.click();
  await expect(davi.page.getByText('🏹 Flechada enviada!')).toBeVisible();
  await sent.click();
  await expect(davi.page.getByText('Flechada cancelada.')).toBeVisible();
  await arrow.click();
  await expect(sent).toBeVisible();

  await clara.page.goto('/');
  await cardOf(clara.page, 'Davi').click();
  await viewer(clara.page).getByRole('button', { name: '🏹 Flecha' }).click();
  const match = clara.page.getByRole('dialog', { name: 'Deu match!' });
  await expect(match).toContainText('Você e Davi se flecharam');
  await match.getByRole('button', { name: 'Chamar no Devu Vave' }).click();
  await expect(clara.page).toHaveURL(/devu-vave\/\d+$/);
  await expect(viewer(clara.page)).toBeHidden();

  await clara.page.goto('/');
  await cardOf(clara.page, 'você').click();
  await expect(viewer(clara.page).getByRole('listitem')).toHaveText([/Visualizações: 1/, /Curtidas: 1/, /Flechadas: 1/]);
});

test('a story waits under what lies over it, and only the one that was meant is deleted', async ({ someone }) => {
  const ana = await someone('Ana');
  for (const caption of ['Primeira', 'Segunda']) await postStory(ana.context.request, { caption });
  const { page } = ana;
  const clock = () => page.locator('#sv-progress-bar').evaluate((bar) => bar.getAnimations()[0]?.playState);
  await page.goto('/');
  await cardOf(page, 'você').click();
  await expect(viewer(page)).toContainText('Primeira');
  await page.keyboard.press('ArrowRight');
  await expect(viewer(page)).toContainText('Segunda');
  await page.keyboard.press('ArrowLeft');
  await expect(viewer(page)).toContainText('Primeira');

  await viewer(page).getByRole('button', { name: 'Próximo' }).hover();
  await page.mouse.down();
  await expect.poll(clock).toBe('paused');
  const pressedAt = Date.now();
  await expect.poll(() => Date.now() - pressedAt, 'longer than a tap').toBeGreaterThan(300);
  await page.mouse.up();
  await expect.poll(clock).toBe('running');
  await viewer(page).getByRole('button', { name: 'Excluir' }).click();
  const question = page.getByRole('dialog', { name: 'Excluir story?' });
  await expect.poll(clock).toBe('paused');
  await page.keyboard.press('Escape');
  await expect(question).toBeHidden();
  await expect.poll(clock).toBe('running');
  await expect(viewer(page)).toContainText('Primeira');
  await viewer(page).getByRole('button', { name: 'Excluir' }).click();
  await question.getByRole('button', { name: 'Excluir o story' }).click();
  await expect(viewer(page)).toContainText('Segunda');
  await viewer(page).getByRole('button', { name: 'Excluir' }).click();
  await question.getByRole('button', { name: 'Excluir o story' }).click();
  await expect(viewer(page)).toBeHidden();
  await page.getByRole('button', { name: 'Suas fotos' }).click();
  await expect(page.getByRole('button', { name: '+ Adicionar foto (0/4)' })).toBeVisible();
});

test('three seconds of video become a story, and the camera is released', async ({ someone }) => {
  const { page } = await someone('Ana');
  await page.addInitScript(() => {
    const ask = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    const cameras: MediaStream[] = [];
    navigator.mediaDevices.getUserMedia = async (wish) => {
      const stream = await ask(wish);
      cameras.push(stream);
      return stream;
    };
    Object.assign(window, {
      liveTracks: () => cameras.flatMap((one) => one.getTracks()).filter(({ readyState }) => readyState === 'live').length,
    });
  });
  const liveTracks = () => page.evaluate(() => (window as unknown as { liveTracks(): number }).liveTracks());
  const camera = page.getByRole('dialog', { name: 'Câmera do Vovovo' });
  await page.goto('/');
  await openStoryCamera(page);
  await camera.getByRole('button', { name: 'Fechar' }).click(); // perhaps before the camera has answered
  await expect.poll(liveTracks).toBe(0);

  await openStoryCamera(page);
  await camera.getByRole('button', { name: 'Trocar para Vídeo 3s' }).click();
  await camera.getByRole('button', { name: 'Capturar' }).click();
  const panel = page.getByRole('dialog', { name: 'Postar para o Vovovo' });
  await expect(panel.locator('video')).toBeVisible();
  expect(await liveTracks()).toBe(0);
  await panel.getByLabel('Idade (só 18+)').fill('25');
  await panel.getByRole('button', { name: 'Publicar no Vovovo' }).click();
  await expect(viewer(page).locator('video')).toBeVisible();
  const length = await viewer(page)
    .locator('video')
    .evaluate(async (video: HTMLVideoElement) => {
      if (!video.readyState) await new Promise((loaded) => video.addEventListener('loadedmetadata', loaded));
      return video.duration;
    });
  expect(length, 'seconds').toBeGreaterThan(2);
  expect(length, 'what a browser records states no length').toBeLessThan(60);
});

test('a fifth story replaces the oldest and is shown at once; a long video is cut to 8 seconds', async ({ someone }) => {
  const { page, context } = await someone('Ana');
  for (const caption of ['um', 'dois', 'três', 'quatro']) await postStory(context.request, { caption });
  await page.goto('/');
  await chooseStoryFile(page, clip('longo.mp4', 20), 'Substituir foto');
  await expect(page.getByText(/Cortando vídeo… \ds\/8s/)).toBeVisible();
  const panel = page.getByRole('dialog', { name: 'Postar para o Vovovo' });
  await panel.getByPlaceholder('Legenda').fill('cinco');
  const duration = (video: HTMLVideoElement) => video.duration;
  await expect.poll(() => panel.locator('video').evaluate(duration)).toBeLessThan(12);
  await panel.getByRole('button', { name: 'Publicar no Vovovo' }).click();
  await expect(viewer(page)).toBeVisible();
  expect(await viewer(page).locator('#sv-caption').textContent()).toBe('cinco');
  await expect.poll(() => viewer(page).locator('video').evaluate(duration)).toBeGreaterThan(5);
});

test('posting a story changes nothing in a dating profile that has not arrived', async ({ someone }) => {
  const { page, context } = await someone('Ana');
  const profile = { enabled: true, age: 40, work: 'Marceneira', tagline: 'Faço mesa pra dois', city: 'olinda-pe' };
  await context.request.post('/api/vovovo/profile', { data: profile });
  let broken = true;
  await context.route('**/api/vovovo/profile', (route) => (broken ? route.abort() : route.continue()));
  await page.goto('/');
  await chooseStoryFile(page, { name: 'foto.jpg', mimeType: 'image/jpeg', buffer: await picture('#b04a6a') });

  const panel = page.getByRole('dialog', { name: 'Postar para o Vovovo' });
  await panel.getByPlaceholder('Legenda').fill('Mesa nova');
  await panel.getByLabel('Idade (só 18+)').fill('41');
  const publish = panel.getByRole('button', { name: 'Publicar no Vovovo' });
  await publish.click();
  await expect(page.getByText('Não foi possível salvar seu cartão do Vovovo.')).toBeVisible();
  await expect(panel.getByPlaceholder('Legenda')).toHaveValue('Mesa nova');
  broken = false;
  await publish.click();
  await expect(viewer(page)).toContainText('Mesa nova');
  const kept = await (await context.request.get('/api/vovovo/profile')).json();
  expect(kept.profile).toMatchObject({ ...profile, age: 41 });
});

test("a story is there for those who may see it, and in its author's hands", async ({ someone, account }) => {
  const [ana, beto] = [await account('Ana'), await someone('Beto')];
  for (const caption of ['um', 'dois', 'três', 'quatro', 'cinco']) await postStory(ana.context.request, { caption, age: 0 });
  const seen = async ({ context }: Person) => {
    const { stories } = await (await context.request.get('/api/stories?city=todas')).json();
    return stories.find((group: StoryGroup) => group.author_sub === ana.user.sub)?.items ?? [];
  };
  const items: Story[] = await seen(beto);
  expect(items.map(({ caption }) => caption)).toEqual(['dois', 'três', 'quatro', 'cinco']);

  const { request } = beto.context;
  const [first, second] = items;
  expect((await request.delete(`/api/stories/${first?.id}`)).status()).toBe(403);
  const arrow = await request.post(`/api/stories/${first?.id}/react`, { data: { emoji: '🏹' } });
  expect(await arrow.json()).toEqual({ ok: false, error: 'Essa pessoa não está no Vovovo.' });
  const imageKey = decodeURIComponent(first?.media ?? '').replace('/media/', '');
  const post = await ana.context.request.post('/api/posts', { data: { imageKey } });
  expect(post.status(), 'a post would lose its photo with the story').toBe(400);
  await ana.context.request.delete(`/api/stories/${first?.id}`);
  expect((await request.get(first?.media ?? '')).status()).toBe(404);
  expect((await request.get(second?.media ?? '')).status()).toBe(200);
  await ana.context.request.post(`/api/users/${beto.user.sub}/block`);
  expect(await seen(beto)).toEqual([]);
});

test('of a video that the browser did not cut, the server keeps the first 8 seconds', async ({ account }) => {
  const { request } = (await account('Ana')).context;
  const video = (buffer: Buffer) => ({ name: 'longo.mp4', mimeType: 'video/mp4', buffer });
  await request.post('/api/stories', { multipart: { media: video(readFileSync(clip('longo.mp4', 20))) } });
  const { stories } = await (await request.get('/api/stories')).json();
  const published = await (await request.get(stories[0].items[0].media)).body();
  // The reply to an upload says how long a file is.
  const { duration } = await (await request.post('/api/upload', { multipart: { image: video(published), target: 'reel' } })).json();
  expect(duration).toBeCloseTo(8, 0);
});

test('a story expires', async ({ ownServer, openBrowser }) => {
  const server = await ownServer({ STORY_HOURS: String(3 / 3600) });
  const { request } = await openBrowser({ baseURL: server.url });
  const data = { nome: 'Ana', cidade: 'recife-pe', estado: 'pe', username: '', email: 'ana@exemplo.com.br', senha: 'segredo123' };
  await request.post('/api/auth/register', { data });
  await postStory(request);
  const groups = async () => (await (await request.get('/api/stories?city=todas')).json()).stories.length;
  expect(await groups()).toBe(1);
  await expect.poll(groups).toBe(0);
});
