import { expect, test } from '../support/fixtures';

test.use({ demo: true });

test('a paid place counts when it is seen, and the house keeps quiet once it is told to', async ({ someone }) => {
  const { page, context } = await someone('Ana');
  const views = async () =>
    (await (await context.request.get('/api/boosts/active')).json()).boosts.map((boost: { views: number }) => boost.views);
  const before = await views();
  await page.goto('/');
  await page.waitForLoadState('networkidle');
  const boosted = page.getByRole('article').filter({ hasText: 'IMPULSIONADO' });
  await expect(boosted).toHaveCount(before.length);
  expect(await views()).toEqual(before); // they stand further down
  for (const card of await boosted.all()) await card.scrollIntoViewIfNeeded();
  await expect.poll(views).toEqual(before.map((count: number) => count + 1));

  const house = page.getByRole('article', { name: 'Da casa' });
  await house.getByRole('button', { name: 'Depois' }).click();
  await expect(house).toHaveCount(0);
  await page.reload();
  await expect(boosted).toHaveCount(before.length);
  await expect(house).toHaveCount(0);
  await page.evaluate(() => localStorage.setItem('vorale.casasOcultas', '{'));
  await page.reload();
  await expect(house).toBeAttached();
});

test('what a post announces leads to its place, and to whoever offers it in one tap', async ({ someone, guest }) => {
  const { page } = await someone('Ana');
  await page.goto('/');
  await page.getByRole('button', { name: 'Filtrar o mural' }).click();
  await page.getByRole('button', { name: 'Feira', exact: true }).click();
  const ask = page.getByRole('button', { name: 'Perguntar no Devu Vave' });
  await ask.first().click();
  await expect(page).toHaveURL(/\/devu-vave\/\d+$/);
  const conversation = page.url();
  await page.goBack();
  await ask.first().click();
  await expect(page).toHaveURL(conversation);
  await page.goBack();
  const sold = page.getByRole('article').filter({ hasText: 'Vendido' }).first();
  await sold.scrollIntoViewIfNeeded();
  await expect(sold.locator('.actions').getByRole('link')).toHaveCount(0);
  await expect(sold.getByRole('button', { name: 'Perguntar' })).toHaveCount(0);

  const seller = await guest();
  await seller.context.request.post('/api/auth/login', { data: { login: 'rafael', senha: 'vorale123' } });
  await seller.page.goto('/');
  const own = seller.page.getByRole('article').filter({ hasText: 'Bicicleta urbana' });
  await expect(own.getByRole('link', { name: 'Ver anúncio' })).toBeVisible();
  await expect(own.getByRole('button', { name: 'Perguntar' })).toHaveCount(0);
});
