import type { Route } from '@playwright/test';
import { expect, test } from '../support/fixtures';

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
  await expect(page.locator('#view-cidade')).toContainText('Sem conexão com a Voralê. Tente de novo.');
  await context.unroute('**/api/cidade/*');
  await page.getByRole('button', { name: 'Tentar de novo' }).click();
  await expect(page.locator('#cidade-resumo')).toContainText('Agora em Recife');
});

test('another city shows at once, wherever somebody is', async ({ someone }) => {
  const { page } = await someone('Ana');
  let [here, there] = ['recife-pe', 'olinda-pe'];
  for (const [address, list] of Object.entries({
    '/': 'feed',
    '/feira': 'market',
    '/eventos': 'events',
    '/grupos': 'groups',
    '/flash': 'flash',
    '/trazi': 'trazi/stores',
    '/profissionais': 'profissionais',
  })) {
    await page.goto(address);
    const city = there;
    const choice = page.locator(`[data-choose-city="${city}"]`);
    await expect(choice).toBeAttached();
    const asked = page.waitForRequest((request) => {
      const { pathname, searchParams } = new URL(request.url());
      return pathname === `/api/${list}` && [...searchParams.values()].includes(city);
    });
    await choice.evaluate((button: HTMLElement) => button.click()); // some views hide the menu
    await asked;
    [here, there] = [there, here];
  }
});

for (const width of [390, 900, 1280]) {
  test(`what is talked about is one tap away on a screen ${width} wide`, async ({ guest }) => {
    const { page } = await guest({ viewport: { width, height: 800 } });
    await page.goto('/');
    if (width < 900) await page.getByRole('button', { name: 'Em alta agora' }).click();
    const list = page.locator('.trending-list:visible');
    await expect(list).toContainText('Mais comentados', { timeout: 30_000 }); // it comes after the posts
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
  await suggestion.waitFor();
  await page.goBack();
  // Opened again, the column asks anew, and that answer comes only after the tap.
  const asked = new Promise<Route>((resolve) => void page.route('**/following?*', resolve, { times: 1 }));
  await page.getByRole('button', { name: /por aqui/ }).click();
  const late = await asked;
  const response = await late.fetch();
  await suggestion.click();
  const followed = column.getByRole('button', { name: /^Seguindo / });
  await expect(followed).toHaveText('Seguindo ✓');
  await late.fulfill({ response });
  await page.evaluate(() => fetch('/api/session').then(() => new Promise(requestAnimationFrame))); // the page has read it by now
  await expect(followed).toHaveText('Seguindo ✓');
  await page.goBack();
  await expect(column).toBeHidden();
  await page.setViewportSize({ width: 1280, height: 800 });
  await expect(column).toContainText('Destaques da sua cidade');
});

test('a strip among the first posts tells what is alive in the city, until somebody folds it away', async ({ someone }) => {
  const { page, context } = await someone('Ana');
  const channel = { chave: 'nacional', nome: 'Brasil', aoVivo: true, falante: '', ouvintes: 1 };
  await context.route('**/api/radio/canais', (route) => route.fulfill({ json: { nacional: channel } }));
  await context.route('**/api/trazi/livres?city=recife-pe', (route) => route.fulfill({ json: { livres: 1, cidade: 'Recife' } }));
  await context.route('**/api/events/checkins/hoje?city=recife-pe', (route) =>
    route.fulfill({ json: { hoje: 1, eventos: 3, proximo: { title: 'Ciranda' } } }),
  );
  await page.goto('/?city=recife-pe');
  const strip = page.getByRole('region', { name: 'O que a rede está fazendo agora' });
  await expect(strip).toBeVisible({ timeout: 30_000 }); // it comes after the posts
  await expect(strip.getByRole('link')).toContainText([
    'ver cidade →',
    'Alguém está com a palavra em BrasilOuvir',
    '1 motorista livre agoraTrazi em Recife · corrida e entrega na horaPedir',
    '1 check-in na porta hojeem Ciranda e mais 2 evento(s)Ver',
    'Recife sem alagar',
    'ver todos',
  ]);
  await strip.getByRole('button', { name: 'Recolher ecossistema integrado' }).click();
  await page.reload();
  await expect(strip).toContainText('Ecossistema integrado (Rádio ao vivo, 1 Trazi livres, Grupos)', { timeout: 30_000 });
  await expect(strip.getByRole('link')).toHaveCount(0);
  await strip.getByRole('button', { name: 'Expandir' }).click();
  await expect(strip.getByRole('link', { name: 'ver cidade →' })).toBeVisible();
});
