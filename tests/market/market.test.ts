import type { Page } from '@playwright/test';
import sharp from 'sharp';
import { photographPath } from '../../tools/photographs';
import { expect, test } from '../support/fixtures';

const photograph = async (name: Parameters<typeof photographPath>[0]) => ({
  name,
  mimeType: 'image/jpeg',
  buffer: await sharp(photographPath(name)).resize(900).jpeg().toBuffer(),
});

const said = (page: Page) => page.locator('.toast');
const form = (page: Page) => page.getByRole('dialog', { name: 'Novo anúncio' });
const grid = (page: Page) => page.getByRole('region', { name: /^(Anúncios perto|Resultados|Seus favoritos|Veículos)/ });

async function openForm(page: Page) {
  await page.goto('/feira');
  await page.getByRole('button', { name: 'Anunciar agora' }).click();
  await expect(form(page).getByLabel('Título')).toBeFocused();
}

test('what one neighbour sells, another finds in the market and in the feed, and asks about', async ({ someone }) => {
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  await openForm(ana.page);
  const sheet = form(ana.page);
  await sheet.locator('input[type=file]').setInputFiles([await photograph('coffee.png'), await photograph('chelsea.png')]);
  await expect(sheet.getByText('✅ 2 fotos anexadas')).toBeVisible();
  await sheet.getByLabel('Título').fill('Xícara <b>azul</b>');
  await sheet.getByLabel('Preço').fill('45,5');
  await sheet.getByLabel('Categoria').selectOption('Casa e Decoração');
  await sheet.getByLabel('Contato').fill('(11) 98765-4321');
  await sheet.getByLabel('Retirada').fill('Rua da Aurora, 10');
  await ana.page.reload(); // nothing written is lost
  await ana.page.getByRole('button', { name: 'Anunciar agora' }).click();
  await expect(sheet.getByLabel('Categoria')).toHaveValue('Casa e Decoração');
  const publish = sheet.getByRole('button', { name: 'Publicar anúncio' });
  await ana.page.route('**/api/market', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 500));
    await route.continue();
  });
  await publish.evaluate((button: HTMLButtonElement) => Array.from({ length: 5 }, () => button.click()));
  await expect(said(ana.page)).toHaveText('Anúncio publicado! Ele fica no ar por 7 dias.');
  await expect(sheet).toBeHidden();
  await expect(grid(ana.page).getByRole('article')).toHaveCount(1);

  const { page } = beto;
  await page.goto('/');
  const announced = page.locator('#feed').getByRole('article').filter({ hasText: 'Xícara <b>azul</b>' });
  await expect(announced).toContainText('R$ 45,50');
  await page.goto('/feira');
  const card = grid(page).getByRole('article');
  await expect(card).toContainText('R$ 45,50');
  await card.getByRole('button', { name: 'Favoritar' }).click();
  await expect(said(page)).toHaveText('Salvo nos favoritos ❤️');
  await card.getByRole('link').click();

  // The first photo chosen is the main one.
  const photos = page.getByRole('button', { name: /^Abrir foto/ });
  await expect(photos).toHaveCount(2);
  const { channels } = await sharp(
    await (await page.request.get((await photos.first().getByRole('img').getAttribute('src')) ?? '')).body(),
  ).stats();
  const { channels: sent } = await sharp((await photograph('coffee.png')).buffer).stats();
  expect(Math.abs((channels[0]?.mean ?? 0) - (sent[0]?.mean ?? 0))).toBeLessThan(3);
  await photos.nth(1).click();
  await expect(page.getByRole('dialog', { name: 'Fotos' })).toBeVisible();
  await page.keyboard.press('Escape');

  await expect(page.getByRole('link', { name: 'WhatsApp' })).toHaveAttribute(
    'href',
    /^https:\/\/wa\.me\/5511987654321\?text=.+anuncio%2F\d+$/,
  );
  await expect(page.getByRole('link', { name: 'Ligar' })).toHaveAttribute('href', 'tel:11987654321');
  await expect(page.getByText('Pague só depois de ver'), 'whatever the description says').toBeVisible();
  await page.getByRole('button', { name: 'Comprar' }).click();
  await page.getByRole('button', { name: 'Comprar “Xícara <b>azul</b>” por R$ 45,50' }).click();
  await expect(page.getByText('Seu pedido: aguardando o vendedor')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Comprar' })).toHaveCount(0);
  await page.getByRole('button', { name: 'Conversar' }).click();
  await expect(page.locator('#dm-chat-input')).toHaveValue(/^Olá! Tenho interesse no anúncio: Xícara <b>azul<\/b> \(R\$\s45,50\)/);

  await page.goto('/feira');
  await page.getByRole('button', { name: 'Favoritos' }).click();
  await grid(page)
    .getByRole('link', { name: /Xícara/ })
    .click();
  await ana.page
    .getByRole('link', { name: /Xícara/ })
    .last()
    .click();
  await expect(ana.page.getByRole('button', { name: 'Comprar' })).toHaveCount(0);
  await ana.page.getByRole('button', { name: 'Excluir' }).click();
  await ana.page.getByRole('button', { name: 'Excluir anúncio' }).click();
  await expect(said(ana.page)).toHaveText('Anúncio excluído com sucesso.');
  await page.reload();
  await expect(page.getByText('Este anúncio não está mais na Feira.')).toBeVisible();
  await page.goto('/');
  await expect(page.locator('#feed')).toHaveAttribute('aria-busy', 'false');
  await expect(announced).toHaveCount(0);
});

test('a photo that did not arrive is not left out in silence, and what is missing is said', async ({ someone }) => {
  const { page } = await someone('Ana');
  await openForm(page);
  const sheet = form(page);
  const picker = sheet.locator('input[type=file]');
  const publish = sheet.getByRole('button', { name: 'Publicar anúncio' });
  await publish.click();
  await expect(said(page)).toHaveText('Dê um título ao anúncio (mín. 3 letras).');
  await sheet.getByLabel('Título').fill('Gato de porcelana');
  await publish.click();
  await expect(said(page)).toHaveText('Descreva o produto ou anexe uma foto para publicar.');
  await sheet.getByLabel('Preço').fill('-1');
  await publish.click();
  await expect(said(page)).toHaveText('Preço inválido.');
  await sheet.getByLabel('Preço').fill('');

  const photo = await photograph('chelsea.png');
  const large = { ...photo, buffer: Buffer.concat([photo.buffer, Buffer.alloc(5.5 * 1024 * 1024)]) };
  await page.route('**/api/upload', (route) => route.abort(), { times: 1 });
  await picker.setInputFiles([photo, large, photo]);
  await expect(sheet.getByText('Uma foto não foi enviada.')).toBeVisible();
  const attached = sheet.getByAltText(/^Foto/);
  const second = (await attached.getAttribute('src')) ?? '';
  await sheet.getByRole('button', { name: 'Tentar de novo' }).click();
  await expect(sheet.getByText('✅ 2 fotos anexadas')).toBeVisible();
  await expect(attached.nth(1), 'in the order in which they were chosen').toHaveAttribute('src', second);
  await page.route('**/api/upload', (route) => route.abort());
  await picker.setInputFiles([photo, photo, photo]);
  await expect(sheet.getByText('2 fotos não foram enviadas.')).toBeVisible();
  await picker.setInputFiles(photo);
  await expect(said(page)).toHaveText('Máximo de 4 fotos por anúncio.');
  await publish.click();
  await expect(said(page)).toHaveText('Uma foto não foi enviada. Tente de novo ou deixe de fora.');
  await page.unroute('**/api/upload');
  await sheet.getByRole('button', { name: 'Tentar de novo' }).click();
  await expect(sheet.getByText('✅ 4 fotos anexadas')).toBeVisible();
  await publish.click();
  await expect(grid(page).getByRole('article')).toContainText('Grátis');

  await page.getByRole('button', { name: 'Anunciar agora' }).click();
  await expect(sheet.getByLabel(/^Grátis/)).toBeDisabled();
  await expect(sheet.getByLabel(/^Destaque/)).toBeChecked();

  await sheet.getByLabel('Título').fill('Cachorro de porcelana');
  await page.route('**/api/market/rules', async (route) => {
    const rules = await (await route.fetch()).json();
    await route.fulfill({ json: { ...rules, pode_gratis: true } });
  });
  await openForm(page);
  await expect(sheet.getByLabel('Título')).toHaveValue('Cachorro de porcelana');
  await expect(sheet.getByLabel(/^Grátis/), 'nobody has chosen to pay').toBeChecked();
});

test('the answer to a purchase does not cover the listing that is open by then', async ({ account, someone }) => {
  const [ana, caio, { page }] = [await account('Ana'), await account('Caio'), await someone('Beto')];
  for (const [{ context }, title] of [
    [ana, 'Vaso'],
    [caio, 'Piano'],
  ] as const)
    await context.request.post('/api/market', { data: { title, category: 'Outros', body: 'Bonito.' } });
  await page.goto('/feira');
  await grid(page).getByRole('link', { name: /Piano/ }).click();
  await expect(page.getByRole('heading', { name: 'Piano' })).toBeVisible();
  await page.goBack();
  await grid(page).getByRole('link', { name: /Vaso/ }).click();
  let answer = () => {};
  const answered = new Promise<void>((resolve) => (answer = resolve));
  await page.route('**/comprar', async (route) => {
    const response = await route.fetch();
    await answered;
    await route.fulfill({ response });
  });
  await page.getByRole('button', { name: 'Comprar' }).click();
  await page.getByRole('button', { name: 'Comprar “Vaso” por Grátis' }).click();
  await page.goBack();
  await grid(page).getByRole('link', { name: /Piano/ }).click();
  await expect(page.getByRole('heading', { name: 'Piano' })).toBeVisible();
  const redrawn = page.waitForResponse(/api\/market\/\d+$/, { timeout: 1000 }).catch(() => null);
  answer();
  await expect(said(page)).toHaveText('Pedido enviado ao vendedor!');
  expect(await redrawn).toBeNull();
  await expect(page.getByRole('heading', { name: 'Piano' })).toBeVisible();
});

test('who bought says how it was, once, and everybody sees the average', async ({ someone, account, guest }) => {
  const [ana, beto, caio] = [await account('Ana'), await someone('Beto'), await account('Caio')];
  const sold = { title: 'Vaso', category: 'Outros', body: 'De barro.', price: 80 };
  expect((await ana.context.request.post('/api/market', { data: sold })).ok()).toBe(true);
  const shop = { nome: 'Barro da Ana', cidade: 'todas', aberta: false };
  expect((await ana.context.request.put('/api/market/minha-loja', { data: shop })).ok()).toBe(true);
  const review = { target: ana.user.sub, rating: 5 };
  expect((await caio.context.request.post('/api/reviews', { data: review })).status()).toBe(200);
  expect((await ana.context.request.post('/api/reviews', { data: review })).status(), 'of herself').toBe(409);

  const { page } = beto;
  const alerts: string[] = [];
  page.on('dialog', (dialog) => {
    alerts.push(dialog.message());
    return dialog.accept();
  });
  await page.goto(`/loja/${ana.user.sub}`);
  await expect(page.getByRole('heading', { name: 'Barro da Ana' })).toBeVisible();
  await expect(page.getByText('A loja está fechada no momento')).toBeVisible();
  for (const [stars, average] of [
    ['1 ★', '3.0 (2)'],
    ['4 ★', '4.5 (2)'],
  ] as const) {
    await page.getByText('Avaliar este vendedor').click();
    await page.getByLabel('Nota').selectOption(stars);
    await page.getByRole('button', { name: 'Enviar' }).click();
    await expect(page.locator('#loja-publica-body .seller')).toContainText(average);
  }
  expect(alerts).toEqual(['Avaliação enviada! Obrigada.', 'Avaliação enviada! Obrigada.']);

  const visitor = await guest();
  await visitor.page.goto('/feira');
  await expect(grid(visitor.page).getByRole('article')).toContainText('★ 4.5 (2)');
  await visitor.page.getByRole('button', { name: 'Anunciar agora' }).click();
  await expect(visitor.page.locator('#guest-auth-modal')).toBeVisible();
});

test.describe('in a full town', () => {
  test.use({ demo: true });

  test('filters, orders and searches lead to the listings that match, and back to the same place', async ({ guest }) => {
    const { page } = await guest({ viewport: { width: 390, height: 844 } });
    await page.goto('/feira');
    const cards = grid(page).getByRole('article');
    await expect(cards, 'six of the first twenty are the highlights').toHaveCount(14);
    const { y = 999 } = (await page.getByRole('article').first().boundingBox()) ?? {};
    expect(y, 'listings begin in the upper half').toBeLessThan(422);

    await page.getByRole('button', { name: 'Carregar mais' }).click();
    await expect(cards).toHaveCount(34);
    await cards.nth(30).getByRole('link').scrollIntoViewIfNeeded();
    const place = await page.evaluate(() => scrollY);
    await cards.nth(30).getByRole('link').click();
    await expect(page.getByRole('button', { name: 'Comprar' })).toBeVisible();
    await page.goBack();
    await expect(cards).toHaveCount(34);
    await expect.poll(() => page.evaluate(() => scrollY)).toBeCloseTo(place, -1);

    await page.getByRole('searchbox', { name: 'Buscar na Viviz od Evoz' }).fill('VIOLAO');
    await page.keyboard.press('Enter');
    await expect(page.getByRole('heading', { name: 'Resultados para “VIOLAO”' })).toBeVisible();
    await expect(cards.first()).toContainText('Violão');
    await page.getByRole('button', { name: 'Veículos' }).click();
    await expect(grid(page)).toContainText('Nenhum anúncio na Feira na categoria “Veículos” para “VIOLAO” ainda.');
    await page.getByRole('button', { name: 'Ver todos' }).first().click();

    await page.getByRole('button', { name: 'Menor preço' }).click();
    await expect(cards.first()).toContainText('Grátis');
    await expect(page.getByRole('button', { name: 'Carregar mais' })).toHaveCount(0);
    await page.getByRole('button', { name: 'Filtros' }).click();
    await page.getByLabel('Preço mínimo em reais').fill('1000');
    await page.getByRole('button', { name: 'Filtrar', exact: true }).click();
    await expect(cards.first()).toContainText('R$ 1.');
    await page.getByRole('button', { name: 'Com Rove Divi' }).click();
    await expect(grid(page)).toContainText('Nenhum anúncio');

    await page.reload();
    await cards.first().getByRole('button', { name: 'Favoritar' }).click();
    await expect(page.locator('#guest-auth-modal')).toBeVisible();
  });
});

test('in a small city what stands above the list is not repeated in it, and the whole country follows at once', async ({
  account,
  someone,
}) => {
  const offer = { body: 'Nova', category: 'Outros', condition: 'Usado', price: 30 };
  for (const [title, city] of Object.entries({ Rede: 'recife-pe', Cuia: 'olinda-pe' })) {
    const seller = await account(title, { city });
    expect((await seller.context.request.post('/api/market', { data: { ...offer, title, city } })).ok()).toBe(true);
  }
  const { page } = await someone('Beto', { city: 'olinda-pe' });
  await page.goto('/feira');
  await expect(grid(page).getByRole('heading', { name: 'No Brasil inteiro' })).toBeVisible();
  await expect(grid(page).getByRole('article')).toHaveText([/Rede/]);
  await expect(page.getByRole('region', { name: 'Destaques' }).getByRole('article')).toHaveText([/Cuia/]);
  await page.getByRole('button', { name: 'Menor preço' }).click();
  await expect(grid(page).getByRole('article'), 'the highlights know no order').toHaveText([/Cuia/, /Rede/]);
});
