import { expect, publish, test } from '../support/fixtures';

test('two people meet on a profile: one follows, writes and leaves a visit', async ({ someone }) => {
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  const { page } = beto;
  await page.goto(`/perfil?u=${ana.user.sub}`);
  await expect(page.getByRole('heading', { name: 'Ana', exact: true })).toBeVisible();
  const followers = page.getByRole('button', { name: /Seguidores/ });
  await expect(followers).toHaveText('0 Seguidores');
  await page.getByRole('button', { name: 'Seguir: Ana' }).click();
  await expect(followers).toHaveText('1 Seguidores');
  await followers.click();
  await expect(page.getByRole('dialog', { name: 'Seguidores' })).toContainText('Beto');
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Chamar no Devu Vave' }).click();
  await expect(page).toHaveURL(/\/devu-vave\/\d+/);

  await ana.page.goto('/perfil');
  await expect(ana.page.getByRole('button', { name: /Seguidores/ })).toHaveText('1 Seguidores');
  await ana.page.getByRole('button', { name: '👣 Visitas' }).click();
  const visits = ana.page.getByRole('dialog', { name: 'Quem visitou seu perfil' });
  await visits.getByRole('link', { name: 'Beto' }).click();
  await expect(ana.page.getByRole('heading', { name: 'Beto', exact: true })).toBeVisible();
  await expect(visits).toBeHidden();
  await expect(ana.page.getByRole('button', { name: 'Editar perfil' })).toBeHidden();
});

test('the pinned post stands first and once, and going back finds the old place', async ({ someone, account }) => {
  const [ana, beto] = [await account('Ana'), await someone('Beto')];
  const ids: number[] = [];
  for (let i = 0; i < 45; i++) ids.push(await publish(ana, { body: `Post ${i}\n\n\n\n\nfim` }));
  const pinned = ids[12];
  await ana.context.request.post(`/api/posts/${pinned}/pin`);
  const { page } = beto;
  await page.goto(`/perfil?u=${ana.user.sub}`);
  const cards = page.locator('#profile-posts [data-post-id]');
  await expect(cards.first()).toContainText('📌 Fixado no perfil');
  await expect(cards.first()).toHaveAttribute('data-post-id', String(pinned));
  await expect(async () => {
    await page.mouse.wheel(0, 5000);
    await expect(cards).toHaveCount(ids.length, { timeout: 500 });
  }).toPass();
  const shown = await cards.evaluateAll((all) => all.map((card) => Number((card as HTMLElement).dataset.postId)));
  expect(shown).toEqual([pinned, ...ids.filter((id) => id !== pinned).toReversed()]);

  // Over the post's page and over another profile.
  const read = page.locator(`#profile-posts [data-post-id="${ids[9]}"]`);
  for (const link of [read.getByRole('link', { name: 'Comentar' }), page.getByRole('link', { name: 'Seu perfil' }).first()]) {
    await read.evaluate((card) => card.scrollIntoView({ block: 'center' }));
    const top = await read.evaluate((card) => card.getBoundingClientRect().top);
    await link.click();
    await expect(read).toBeHidden();
    await page.goBack();
    await expect.poll(() => read.evaluate((card) => Math.abs(card.getBoundingClientRect().top - top))).toBeLessThan(2);
  }
});
