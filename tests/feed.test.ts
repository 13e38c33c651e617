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
