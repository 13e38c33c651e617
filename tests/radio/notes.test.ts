import { expect, test } from '../support/fixtures';
import { holdPermission, openMicrophones, watchMedia, withWebRtc } from '../support/sound';
import { hold, letGo, tuneIn } from './talking';

test.use(withWebRtc);

test('what somebody said on the air can become a voice note in the feed, and nobody keeps it otherwise', async ({ someone }) => {
  const ana = await someone('Ana');
  const beto = await someone('Beto');
  const { page } = ana;
  await tuneIn(ana);
  const offer = page.getByRole('button', { name: 'Deixar meu recado na Zazur' });
  const speak = async () => {
    await hold(page);
    await expect(page.locator('#radio-falante')).toContainText(/00:(0[2-9]|1)/);
    await letGo(page);
    await expect(offer).toBeVisible();
  };

  await speak();
  await page.locator('#radio-sair').click();
  await expect(offer, 'gone with the channel').toBeHidden();

  await tuneIn(ana);
  await speak();
  await offer.click();
  const preview = page.locator('#recado-audio');
  await preview.evaluate((audio: HTMLAudioElement) => Object.assign(audio, { loop: true }).play());
  await page.locator('#recado-sheet').getByRole('button', { name: 'Fechar' }).click();
  await expect(preview, 'a closed sheet is silent').toHaveJSProperty('paused', true);
  await offer.click();
  await page.getByRole('button', { name: 'Aviso' }).click();
  await page.getByLabel('Complemento').fill('A feira vai até as seis');
  const publishing = page.getByRole('button', { name: 'Publicar na Zazur' });
  await ana.context.route('**/api/posts', (route) => route.abort(), { times: 1 });
  await publishing.click();
  await expect(page.getByText('Não deu para publicar o recado agora.')).toBeVisible();
  await publishing.click();
  await expect(page.getByText('Recado no ar na Zazur no tema escolhido!')).toBeVisible();
  await expect(offer).toBeHidden();

  await beto.page.goto('/');
  const post = beto.page.getByRole('article').filter({ hasText: 'A feira vai até as seis' });
  await expect(post).toHaveCount(1);
  await expect(post).toContainText('Recado no Ar');
  await expect(post).toContainText('📢 Aviso');
  const player = post.locator('audio');
  await player.evaluate((audio: HTMLAudioElement) => audio.play());
  await expect.poll(() => player.evaluate((audio: HTMLAudioElement) => audio.currentTime)).toBeGreaterThan(0.3);
});

test('a voice note without a channel: an idea, a recording, and its place in the feed', async ({ someone, guest }) => {
  const visitor = await guest();
  await visitor.page.goto('/radio');
  await visitor.page.getByRole('tab', { name: 'Recados no Ar' }).click();
  await visitor.page.getByRole('button', { name: 'Gravar recado' }).click();
  await expect(visitor.page.getByRole('dialog')).toContainText('Publique para a sua cidade');
  await expect(visitor.page.locator('#rna-recorder')).toBeHidden();

  const ana = await someone('Ana');
  const { page } = ana;
  await watchMedia(ana);
  await page.goto('/radio');
  await page.getByRole('tab', { name: 'Recados no Ar' }).click();
  await page.getByRole('button', { name: 'O que é, o que é?' }).click();
  await expect(page.locator('#ra-recado-dica')).toContainText('Quem acertar ganha um alô');
  await page.getByRole('button', { name: 'Gravar recado' }).click();
  const start = page.getByRole('button', { name: 'Iniciar' });

  const grant = await holdPermission(page);
  await start.click();
  await expect(page.locator('#radio-msg')).toContainText('Sem acesso ao microfone');
  await grant();
  await expect.poll(() => openMicrophones(page), 'allowed too late').toBe(0);

  await start.click();
  await expect(page.locator('#rna-timer')).toHaveText('00:02');
  await page.getByRole('button', { name: 'Descartar' }).click();
  await expect(page.locator('#rna-preview')).toBeHidden();
  await expect.poll(() => openMicrophones(page)).toBe(0);

  await page.getByRole('button', { name: 'O que é, o que é?' }).click();
  await page.getByRole('button', { name: 'Gravar recado' }).click();
  await start.click();
  await expect(page.locator('#rna-timer')).toHaveText('00:02');
  await page.getByRole('button', { name: 'Parar' }).click();
  const length = () => page.locator('#rna-audio').evaluate((audio: HTMLAudioElement) => audio.duration);
  await expect.poll(length, 'it can be wound').toBeLessThan(10);
  await expect(page.getByRole('button', { name: '😂 Humor' })).toHaveAttribute('aria-pressed', 'true');
  await page.getByLabel('Legenda').fill('Tem casa e não mora nela');
  await page.getByRole('button', { name: 'Publicar na Zazur' }).click();
  await expect(page.locator('#radio-msg')).toHaveText('Recado no ar na Zazur!');
  await page.goto('/');
  const post = page.getByRole('article').filter({ hasText: 'Tem casa e não mora nela' });
  await expect(post).toContainText('😂 Inusitado');
});
