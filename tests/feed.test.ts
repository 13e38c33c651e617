import { expect, test } from './town';

test('what one person publishes, another one reads and answers', async ({ someone }) => {
  const ana = await someone('Ana Clara');
  const beto = await someone('Beto');
  await Promise.all([ana.page.goto('/'), beto.page.goto('/')]);

  await ana.page.getByLabel('Sua publicação').fill('Alguém sabe se a feira abre amanhã?');
  await ana.page.getByRole('button', { name: 'Publicar', exact: true }).click();
  await expect(ana.page.getByRole('article').first()).toContainText('a feira abre amanhã?');
  await expect(ana.page.getByLabel('Sua publicação')).toHaveValue('');

  await beto.page.reload();
  const post = beto.page.getByRole('article').first();
  await expect(post).toContainText('Ana Clara');
  await post.getByRole('link', { name: 'Comentar' }).click();
  await beto.page.getByLabel('Seu comentário').fill('Abre, sim: das 6 às 14h.');
  await beto.page.getByRole('button', { name: 'Enviar' }).click();
  await expect(beto.page.getByLabel('Comentários')).toContainText('das 6 às 14h');

  await ana.page.reload();
  await ana.page.getByRole('article').first().getByRole('link', { name: 'Comentar' }).click();
  await expect(ana.page.getByLabel('Comentários')).toContainText('Beto');
});

test('a lost answer costs nothing: the text stays, and sending again publishes once', async ({ someone }) => {
  const { page, context } = await someone('Ana');
  await page.goto('/');
  const text = page.getByLabel('Sua publicação');
  await text.fill('Chegou a água na Rua do Sol');
  await context.route('**/api/posts', async (route) => {
    await route.fetch(); // the server has it, and the answer gets lost
    await route.abort();
  });
  await page.getByRole('button', { name: 'Publicar', exact: true }).click();
  await expect(page.getByRole('status')).toHaveText('Sem conexão com a Voralê. Tente de novo.');
  await page.reload();
  await expect(text).toHaveValue('Chegou a água na Rua do Sol');

  await page.getByRole('button', { name: 'Publicar', exact: true }).click();
  await expect(page.getByRole('status')).toHaveText('Sem conexão com a Voralê. Tente de novo.');
  await context.unroute('**/api/posts');
  await page.getByRole('button', { name: 'Publicar', exact: true }).click();
  await expect(text).toHaveValue('');
  await expect(page.getByRole('article').filter({ hasText: 'Rua do Sol' })).toHaveCount(1);
});
