import { expect, test } from './town';

test('whoever opens the app is seen by the others within seconds', async ({ someone, guest }) => {
  const [ana, beto, cida] = await Promise.all([someone('Ana Lima'), someone('Beto'), guest()]);
  await ana.page.goto('/');
  const seen = (page = ana.page) => page.locator('#online-list');
  await expect(seen()).toContainText('Ana Lima');
  await beto.page.goto('/');
  await expect(seen(beto.page)).toContainText('Ana Lima');
  await expect(seen()).toContainText('Beto', { timeout: 15_000 });

  await cida.page.goto('/');
  await expect(seen(cida.page)).toHaveText('Entre para ver quem está online agora.');

  await seen().getByRole('link', { name: 'Beto' }).click();
  await expect(ana.page).toHaveURL(`/perfil?u=${beto.user.sub}`);
});
