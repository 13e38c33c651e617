import { expect, test } from '../support/fixtures';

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
  await expect(field).toHaveValue('trilha');
  await expect(strip.getByRole('link', { name: /Trilha e maré/ })).toBeFocused();
  await page.goBack();
  await expect(strip).toBeHidden();

  await page.getByRole('article').getByRole('button', { name: '#RuadaAurora' }).first().click();
  await expect(field).toHaveValue('#RuadaAurora');
  await expect(strip.getByRole('heading', { name: 'Grupos' })).toBeHidden(); // the chosen kind stays, and no group has the tag
});

test('a late answer is dropped, and a search that failed can be tried again', async ({ guest }) => {
  const { page, context } = await guest();
  await page.goto('/');
  await open(page);
  const field = page.getByRole('searchbox');
  const strip = page.getByRole('search');

  await context.route('**/api/search?q=jo&*', () => {});
  const dropped = page.waitForEvent('requestfailed', (request) => request.url().includes('q=jo&'));
  await field.fill('jo');
  await field.press('Enter');
  await field.fill('marina');
  await dropped;
  await expect(strip).toContainText('Marina Albuquerque');
  await expect(strip).not.toContainText('João Pedro Maia');

  await context.route('**/api/search?q=helena&*', (route) => route.abort(), { times: 1 });
  await field.fill('helena');
  await expect(strip).toContainText('Sem conexão');
  await strip.getByRole('button', { name: 'Tentar de novo' }).click();
  await expect(strip).toContainText('Helena Prado');

  await field.fill('zzyzx');
  await expect(strip).toContainText('Nada encontrado para “zzyzx”. Tente outras palavras. 🔍');
  await field.fill('z');
  await expect(strip.getByRole('heading', { name: 'Descobrir na Voralê' })).toBeVisible();

  await field.press('Escape');
  await expect(strip).toBeHidden();
  await expect(page.getByRole('button', { name: 'Buscar na Voralê' })).toBeFocused();
});

test('nobody finds who blocked them, nor the private groups of others', async ({ account }) => {
  const ana = await account('Ana Quaresma');
  const beto = await account('Beto Quaresma');
  const found = async ({ context }: typeof ana, query: string) => (await context.request.get(`/api/search?q=${query}`)).json();
  const post = { data: { body: 'Uma quaresmeira floriu', city: 'recife-pe' } };
  expect((await ana.context.request.post('/api/posts', post)).ok()).toBe(true);
  expect((await found(beto, 'quaresm')).users).toHaveLength(2);
  expect((await found(beto, 'quaresm')).posts).toHaveLength(1);

  await ana.context.request.post(`/api/users/${beto.user.sub}/block`);
  expect((await found(beto, 'quaresm')).users).toEqual([expect.objectContaining({ name: 'Beto Quaresma' })]);
  expect((await found(beto, 'quaresm')).posts).toEqual([]);
  expect((await found(ana, 'quaresm')).users).toEqual([expect.objectContaining({ name: 'Ana Quaresma' })]);

  expect((await found(ana, 'rua do sol')).groups).toEqual([]);
  await ana.context.request.post('/api/auth/login', { data: { login: 'marina', senha: 'vorale123' } });
  expect((await found(ana, 'rua do sol')).groups).toHaveLength(1);
});
