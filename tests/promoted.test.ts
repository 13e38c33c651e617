import { expect, test } from './town';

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
