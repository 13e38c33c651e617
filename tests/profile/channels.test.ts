import sharp from 'sharp';
import { expect } from '../support/fixtures';
import { test } from './outside-world';

test('a Telegram channel publishes in the city, as its owner allows', async ({ someone, outside }) => {
  const { telegram } = outside;
  for (const [name, background] of Object.entries({ blue: '#36c', red: '#c43' }))
    telegram.files[name] = await sharp({ create: { width: 300, height: 200, channels: 3, background } })
      .jpeg()
      .toBuffer();
  const channel = { id: -1_000_000_000_777, title: 'Agenda da Ladeira', username: 'agenda_ladeira', admins: ['vorale_bot'] };
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  const { page } = ana;

  await page.goto('/configuracoes');
  const card = page.locator('#cfg-distribuidor');
  await expect(card).toContainText('@vorale_bot pronto para receber as publicações dos canais.');
  await card.getByLabel('Seu canal no Telegram').fill('t.me/agenda_ladeira');
  await card.getByLabel('Seu canal no Telegram').press('Enter');
  const code = await card.locator('#dist-passos .code').innerText();

  // The code counts only in the channel that it was made for.
  telegram.publish({ ...channel, id: -5, username: 'outro_canal' }, { text: code });
  telegram.publish(channel, { text: `Código: ${code}` });
  const confirmed = card.getByRole('button', { name: 'Pausar' });
  await expect(async () => {
    await card.getByRole('button', { name: 'Já publiquei o código' }).click({ timeout: 1000 });
    await expect(confirmed).toBeVisible({ timeout: 1000 });
  }).toPass();
  await expect(card).toContainText('Agenda da Ladeira');

  const message = telegram.publish(channel, {
    caption: 'Choro na quinta',
    photo: [{ file_id: 'small' }, { file_id: 'blue' }],
    media_group_id: 'a',
  });
  telegram.publish(channel, { photo: [{ file_id: 'red' }], media_group_id: 'a' });
  const post = beto.page.getByRole('article').filter({ hasText: 'Choro na quinta' });
  await expect(async () => {
    await beto.page.goto('/');
    await expect(post).toBeVisible({ timeout: 1000 });
  }).toPass();
  await expect(post).toContainText('Agenda da Ladeira');
  await expect(post.getByRole('link', { name: `https://t.me/agenda_ladeira/${message}` })).toBeVisible();
  await expect(post.locator('img[src*="transpor"]')).toHaveCount(2); // one post for the whole album

  await card.getByText('Fotos', { exact: true }).click();
  await expect(page.getByText('Preferências salvas.')).toBeVisible();
  await card.getByLabel('Como publicar').selectOption('Revisar antes');
  await expect
    .poll(async () => (await (await ana.context.request.get('/api/distribuidor/sources')).json()).fontes[0].config)
    .toEqual({
      textos: true,
      fotos: false,
      videos: true,
      links: true,
      modo: 'review',
    });
  telegram.publish(channel, { caption: 'Foto que fica lá', photo: [{ file_id: 'red' }] });
  telegram.publish(channel, { text: 'Coco na sexta' });
  telegram.publish(channel, { text: 'Maracatu no domingo' });
  const waiting = card.locator('#dist-revisao article');
  await expect(async () => {
    await page.reload();
    await expect(waiting).toHaveCount(2, { timeout: 1000 });
  }).toPass();
  await waiting.filter({ hasText: 'Coco na sexta' }).getByRole('button', { name: 'Publicar na Zazur' }).click();
  await expect(waiting).toHaveCount(1);
  await waiting.getByRole('button', { name: 'Recusar' }).click();
  await expect(card).toContainText('2 publicações');
  await beto.page.reload();
  await expect(beto.page.getByRole('article').filter({ hasText: 'Coco na sexta' })).toBeVisible();
  await expect(beto.page.getByRole('article').filter({ hasText: /Maracatu no domingo|fica lá/ })).toHaveCount(0);
});
