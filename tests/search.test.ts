import { expect, test } from './town';

test.use({ demo: true });

const open = (page: import('@playwright/test').Page) => page.getByRole('button', { name: 'Buscar na Voralê' }).click();

test('people, groups and posts are found as one types, and a result leads there', async ({ someone }) => {
  const { page } = await someone('Ana');
  await page.goto('/');
  await open(page);
  const field = page.getByRole('searchbox', { name: 'Pesquisar na Voralê' });
  const strip = page.getByRole('search');
  await expect(field).toBeFocused();

  await field.fill('JOAO'); // João, without his accent
  await expect(strip.getByRole('link', { name: 'João Pedro Maia' })).toBeVisible();

  await field.fill('sofa verde');
  await expect(strip.getByRole('article')).toContainText('Sofá de três lugares, verde');

  await field.fill('trilha');
  await expect(strip.getByRole('heading', { name: 'Publicações' })).toBeVisible();
  await strip.getByRole('button', { name: 'Grupos' }).click();
  await expect(strip.getByRole('link', { name: /Trilha e maré/ })).toBeVisible();
  await expect(strip.getByRole('article')).toHaveCount(0);

  await strip.getByRole('link', { name: /Trilha e maré/ }).click();
  await expect(page).toHaveURL(/\/grupos\/\d+$/);
  await expect(strip).toBeHidden();
  await page.goBack();
  await expect(page).toHaveURL(/\/$/);

  await page.getByRole('article').getByRole('button', { name: '#RuadaAurora' }).first().click();
  await expect(field).toHaveValue('#RuadaAurora');
  await expect(strip.getByRole('heading', { name: 'Grupos' })).toBeHidden(); // the chosen kind stays, and no group has the tag
});
