import { expect, test } from './town';

test.use({ demo: true });

test('a page tells what is alive in a city, and leads to the next one', async ({ someone }) => {
  const { page, context } = await someone('Ana');
  const live = { chave: 'cidade:recife-pe', nome: 'Recife', aoVivo: true, falante: 'Wilson', ouvintes: 12 };
  const elsewhere = { ...live, chave: 'nacional', nome: 'Brasil', falante: 'Biu' };
  await context.route('**/api/radio/canais', (route) => route.fulfill({ json: { nacional: elsewhere, cidades: [live] } }));
  await page.goto('/cidade/recife-pe');
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('Recife');
  await expect(page).toHaveTitle('Recife — Voralê');
  await expect(page.locator('#cidade-resumo')).toContainText('Agora em Recife: 3 grupos em movimento');
  const radio = page.getByRole('link', { name: 'Ao vivo no Rádio' });
  await expect(radio).toContainText('Wilson está com a palavra em Recife · 12 pessoas ouvindo');
  await expect(page.getByRole('link', { name: 'Recife sem alagar' })).toContainText('9 membros · 8 mensagens na semana');

  await page.getByLabel('Trocar de cidade', { exact: true }).selectOption('Olinda');
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('Olinda');
  await expect(page.getByRole('link', { name: 'Recife sem alagar' })).toHaveCount(0);

  await page.goto('/cidade/atlantida-pe');
  await expect(page.locator('#cidade-resumo')).toHaveText('Essa cidade ainda não está na rede.');
  await context.route('**/api/cidade/*', (route) => route.abort());
  await page.goto('/cidade/recife-pe');
  await expect(page.locator('#cidade-resumo')).toHaveText('Sem conexão com a Voralê. Tente de novo.');
});

for (const width of [390, 900, 1280]) {
  test(`what is talked about is one tap away on a screen ${width} wide`, async ({ guest }) => {
    const { page } = await guest({ viewport: { width, height: 800 } });
    await page.goto('/');
    if (width < 900) await page.getByRole('button', { name: 'Em alta agora' }).click();
    const list = page.locator('.trending-list:visible');
    await expect(list).toContainText('Mais comentados', { timeout: 15_000 }); // it comes after the posts
    await expect(list).toContainText('Mais curtidos');
    await expect(list.getByRole('link').first()).toHaveAttribute('href', /^\/\?post=\d+$/);
  });
}

test('the column has the same people and invitations on a phone as on a desk', async ({ someone }) => {
  const { page } = await someone('Ana', { viewport: { width: 390, height: 800 } });
  await page.goto('/');
  await page.getByRole('button', { name: 'Quem está por aqui' }).click();
  const column = page.getByRole('complementary', { name: 'Na cidade' });
  const suggestion = column.getByRole('button', { name: /^Seguir / }).first();
  await suggestion.click();
  await expect(column.getByRole('button', { name: /^Seguindo / })).toHaveText('Seguindo ✓');
  await page.goBack();
  await expect(column).toBeHidden();
  await page.setViewportSize({ width: 1280, height: 800 });
  await expect(column).toContainText('Destaques da sua cidade');
});
