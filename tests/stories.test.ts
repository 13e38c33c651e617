import type { Page } from '@playwright/test';
import sharp from 'sharp';
import { expect, type Person, test } from './town';

const picture = (color: string) =>
  sharp({ create: { width: 360, height: 640, channels: 3, background: color } })
    .jpeg()
    .toBuffer();

const viewer = (page: Page) => page.getByRole('dialog', { name: 'Vovovo', exact: true });
const cardOf = (page: Page, name: string) => page.getByRole('button', { name: `Ver foto de ${name} no Vovovo` });

/** Posts a story without tapping through the panel. */
async function postStory({ context }: Person, { caption = '', age = 30 } = {}) {
  if (age) await context.request.post('/api/vovovo/profile', { data: { enabled: true, age } });
  const media = { name: 'foto.jpg', mimeType: 'image/jpeg', buffer: await picture('#0f766e') };
  const reply = await context.request.post('/api/stories', { multipart: { media, caption, city: 'recife-pe' } });
  expect(reply.ok(), await reply.text()).toBe(true);
}

test('people take a photo for a story, and others see it', async ({ someone }) => {
  const ana = await someone('Ana');
  await ana.page.goto('/');
  await ana.page.getByRole('button', { name: '+ Adicionar foto (0/4)' }).click();
  await ana.page.getByRole('button', { name: 'Tirar foto agora' }).click();
  const camera = ana.page.getByRole('dialog', { name: 'Câmera do Vovovo' });
  await camera.getByRole('button', { name: 'Capturar' }).click();

  const panel = ana.page.getByRole('dialog', { name: 'Postar para o Vovovo' });
  await panel.getByPlaceholder('Legenda').fill('Chegando no ensaio');
  const publish = panel.getByRole('button', { name: 'Publicar no Vovovo' });
  for (const age of ['', '17', '18.5', '100']) {
    await panel.getByLabel('Idade (só 18+)').fill(age);
    await publish.click();
    await expect(ana.page.getByText('O Vovovo é só para maiores de 18. Informe sua idade no cartão.')).toBeVisible();
    await expect(panel.getByLabel('Idade (só 18+)')).toBeFocused();
  }
  await panel.getByLabel('Idade (só 18+)').fill('25');
  await publish.click();
  await expect(viewer(ana.page)).toContainText('Ana (você)');
  await expect(viewer(ana.page)).toContainText('Chegando no ensaio');

  const beto = await someone('Beto');
  await beto.page.goto('/');
  await cardOf(beto.page, 'Ana').click();
  await expect(viewer(beto.page)).toContainText('Chegando no ensaio');
  await expect(viewer(beto.page).getByRole('img', { name: 'Chegando no ensaio' })).toBeVisible();
});

test('two people who send each other an arrow are a match, and can talk', async ({ someone }) => {
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  await postStory(ana);
  await postStory(beto);

  await beto.page.goto('/');
  await cardOf(beto.page, 'Ana').click();
  const heart = viewer(beto.page).getByRole('button', { name: 'Curtir esta foto' });
  await heart.click();
  await expect(beto.page.getByText('❤️ Foto curtida!')).toBeVisible();
  await expect(heart).toContainText('1');
  const arrow = viewer(beto.page).getByRole('button', { name: '🏹 Flecha' });
  const sent = viewer(beto.page).getByRole('button', { name: '💘 Flechada' });
  await arrow.click();
  await expect(beto.page.getByText('🏹 Flechada enviada!')).toBeVisible();
  await sent.click();
  await expect(beto.page.getByText('Flechada cancelada.')).toBeVisible();
  await arrow.click();
  await expect(sent).toBeVisible();

  await ana.page.goto('/');
  await cardOf(ana.page, 'Beto').click();
  await viewer(ana.page).getByRole('button', { name: '🏹 Flecha' }).click();
  const match = ana.page.getByRole('dialog', { name: 'Deu match!' });
  await expect(match).toContainText('Você e Beto se flecharam');
  await match.getByRole('button', { name: 'Chamar no Devu Vave' }).click();
  await expect(ana.page).toHaveURL(/devu-vave\/\d+$/);
  await expect(viewer(ana.page)).toBeHidden();

  await ana.page.goto('/');
  await cardOf(ana.page, 'você').click();
  await expect(viewer(ana.page).getByRole('listitem')).toHaveText([/1 visualizações/, /1 curtidas/, /1 flechadas/]);
});

test('a story waits under what lies over it, and only the one that was meant is deleted', async ({ someone }) => {
  const ana = await someone('Ana');
  for (const caption of ['Primeira', 'Segunda']) await postStory(ana, { caption });
  const { page } = ana;
  await page.clock.install();
  await page.goto('/');
  await cardOf(page, 'você').click();
  await page.keyboard.press('ArrowRight');
  await expect(viewer(page)).toContainText('Segunda');
  await page.keyboard.press('ArrowLeft');
  await expect(viewer(page)).toContainText('Primeira');

  await viewer(page).getByRole('button', { name: 'Excluir' }).click();
  const question = page.getByRole('dialog', { name: 'Excluir story?' });
  await page.keyboard.press('Escape');
  await expect(question).toBeHidden();
  await expect(viewer(page)).toContainText('Primeira');
  await viewer(page).getByRole('button', { name: 'Excluir' }).click();
  await question.getByRole('button', { name: 'Excluir o story' }).click();
  await expect(viewer(page)).toContainText('Segunda');
  await viewer(page).getByRole('button', { name: 'Excluir' }).click();
  await question.getByRole('button', { name: 'Excluir o story' }).click();
  await expect(viewer(page)).toBeHidden();
  await expect(page.getByRole('button', { name: '+ Adicionar foto (0/4)' })).toBeVisible();
});

test('three seconds of video become a story, and the camera goes out', async ({ someone }) => {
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
      lights: () => cameras.flatMap((one) => one.getTracks()).filter(({ readyState }) => readyState === 'live').length,
    });
  });
  const lights = () => page.evaluate(() => (window as unknown as { lights(): number }).lights());
  const open = async () => {
    await page.getByRole('button', { name: '+ Adicionar foto (0/4)' }).click();
    await page.getByRole('button', { name: 'Tirar foto agora' }).click();
  };
  const camera = page.getByRole('dialog', { name: 'Câmera do Vovovo' });
  await page.goto('/');
  await open();
  await camera.getByRole('button', { name: 'Fechar' }).click(); // perhaps before the camera has answered
  await expect.poll(lights).toBe(0);

  await open();
  await camera.getByRole('button', { name: 'Trocar para Vídeo 3s' }).click();
  await camera.getByRole('button', { name: 'Capturar' }).click();
  const panel = page.getByRole('dialog', { name: 'Postar para o Vovovo' });
  await expect(panel.locator('video')).toBeVisible({ timeout: 20_000 }); // a busy machine is slow to begin
  expect(await lights()).toBe(0);
  await panel.getByLabel('Idade (só 18+)').fill('25');
  await panel.getByRole('button', { name: 'Publicar no Vovovo' }).click();
  await expect(viewer(page).locator('video')).toBeVisible({ timeout: 20_000 });
  const length = await viewer(page)
    .locator('video')
    .evaluate(async (video: HTMLVideoElement) => {
      if (!video.readyState) await new Promise((loaded) => video.addEventListener('loadedmetadata', loaded));
      return video.duration;
    });
  expect(length, 'seconds').toBeGreaterThan(2);
  expect(length, 'what a browser records states no length').toBeLessThan(60);
});
