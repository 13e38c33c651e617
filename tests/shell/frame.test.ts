import { expect, test } from '../support/fixtures';

test('every address opens its own view and only that one, also straight from a link', async ({ guest }) => {
  const { page } = await guest({ viewport: { width: 390, height: 844 } }); // a wide screen shows the conversations beside one
  const addresses: Record<string, string> = {
    '/': 'plaza',
    '/feira/': 'feira',
    '/anuncio/12': 'anuncio',
    '/loja/u_1': 'loja',
    '/minha-loja': 'minhaloja',
    '/profissionais': 'profissionais',
    '/flash': 'flash',
    '/duelos': 'duelo',
    '/flash-debate': 'debate',
    '/perfil?u=u_1': 'perfil',
    '/grupos': 'grupos',
    '/grupos/7/membros': 'grupo',
    '/papo': 'mensagens',
    '/papo/31/x': 'conversa',
    '/reels': 'flash',
    '/verificado': 'selo',
    '/cadastro': 'entrar',
    '/trazi/pedidos': 'pedidos',
    '/trazi': 'trazi',
    '/post/9': 'post',
    '/post/9/x': 'plaza',
    '/trazi/motorista': 'motorista',
    '/parceiro': 'parceiro',
    '/eventos': 'eventos',
    '/radio': 'radio',
    '/config': 'config',
    '/transpor': 'transpor',
    '/estudio': 'estudio',
    '/vovovo': 'vovovo',
    '/vezoruvaveru': 'vezoruvaveru',
    '/trazi/corridas': 'corrida',
    '/corridas': 'plaza',
    '/cidade/recife-pe': 'cidade',
    '/cidade/Recife': 'plaza',
    '/checkin/abcdef': 'checkin',
    '/ingresso/abcde': 'plaza',
    '/ingresso/abcdef': 'ticket',
    '/portaria/3': 'portaria',
    '/organizador/ana.b': 'organizador',
    '/%E0': 'plaza',
    '/admin': 'plaza',
  };
  await page.goto('/');
  const opened: Record<string, string> = {};
  for (const [i, address] of Object.keys(addresses).entries()) {
    // A step in the history opens a view as a link does, without a reload for each.
    await page.evaluate(
      ([entry, to]) => {
        history.replaceState({ entry }, '', to);
        dispatchEvent(new PopStateEvent('popstate'));
      },
      [i + 1, address] as const,
    );
    await expect(page.locator('main > section:visible, #entrar-page:visible')).toHaveCount(1);
    opened[address] = await page.evaluate(() => document.body.dataset.app ?? '');
  }
  expect(opened).toEqual(addresses);

  await page.goto('/pedido/ab');
  await expect(page, 'without an order to follow').toHaveURL('/trazi');

  await page.goto('/papo/31?x=1');
  await expect(page).toHaveURL('/devu-vave/31?x=1');
  await expect(page).toHaveTitle(/^Conversa/);
});

test('going back finds the old place, and closes what lies over the view first', async ({ someone }) => {
  const ana = await someone('Ana', { viewport: { width: 390, height: 700 } });
  for (let i = 1; i <= 55; i++) await ana.context.request.post('/api/posts', { data: { body: `Notícia ${i}\n\n\nda rua`, city: 'todas' } });
  const { page } = ana;
  await page.goto('/');
  const post = page.getByRole('article').filter({ hasText: 'Notícia 12' });
  await expect(async () => {
    await page.mouse.wheel(0, 600);
    await expect(post).toBeInViewport({ timeout: 200 });
  }).toPass();
  const answer = post.getByRole('link', { name: 'Comentar' });
  // The wheel may still turn until the tap.
  await page.evaluate(`addEventListener('click', () => (window.before = scrollY), { capture: true, once: true })`);
  await answer.click();
  const before = await page.evaluate('window.before');
  await expect(page.getByRole('heading', { name: 'Publicação' })).toBeVisible();
  expect(await page.evaluate(() => scrollY)).toBe(0);

  await page.getByRole('button', { name: 'Abrir menu' }).click();
  const menu = page.getByRole('navigation', { name: 'Menu', exact: true });
  await expect(menu).toBeVisible();
  await page.goBack();
  await expect(menu).toBeHidden();
  await expect(page.getByRole('heading', { name: 'Publicação' })).toBeVisible();

  // Closed by its own means, the menu leaves no step behind.
  await page.getByRole('button', { name: 'Abrir menu' }).click();
  await page.keyboard.press('Escape');
  await expect(menu).toBeHidden();
  await page.goBack();
  await expect(post).toBeInViewport();
  expect(await page.evaluate(() => scrollY)).toBe(before);

  // A tap beside it reaches nothing below, where "Feira" is.
  await page.getByRole('button', { name: 'Abrir menu' }).click();
  await expect(menu).toBeVisible();
  await page.mouse.click(380, 680);
  await expect(menu).toBeHidden();
  await expect(post).toBeInViewport();

  // A view that was opened out of the menu is one step away, too, also when it was chosen again.
  for (const _ of ['first', 'again']) {
    await page.getByRole('button', { name: 'Abrir menu' }).click();
    await menu.getByRole('link', { name: 'Eventos' }).click();
    await expect(menu).toBeHidden();
    await expect(page.getByRole('heading', { name: 'Eventos' })).toBeVisible();
  }
  await page.goBack();
  await expect(post).toBeInViewport();
});

test('the theme follows the device until somebody chooses, and is there in the first frame', async ({ guest }) => {
  const { page } = await guest({ colorScheme: 'dark', viewport: { width: 390, height: 800 } });
  const theme = () => page.evaluate(() => document.documentElement.dataset.theme);
  await page.goto('/');
  expect(await theme()).toBe('dark');
  await page.emulateMedia({ colorScheme: 'light' });
  await expect.poll(theme).toBe('light');

  await page.getByRole('button', { name: 'Mudar para modo escuro' }).click();
  await page.emulateMedia({ colorScheme: 'dark' });
  await page.emulateMedia({ colorScheme: 'light' });
  expect(await theme()).toBe('dark');
  await page.route('**/*.js*', (route) => route.abort()); // not even the scripts have arrived
  await page.reload();
  expect(await theme()).toBe('dark');
});

test.describe('without the studio', () => {
  test.use({ settings: { STUDIO: '0' } });

  test('the studio says whether this server has it, and fills the window where it does', async ({ guest }) => {
    const { page, context } = await guest();
    await page.goto('/estudio');
    await expect(page.getByRole('heading', { name: 'Estúdio multicâmera em breve' })).toBeVisible();

    await context.route('**/estudio/?embed=1', (route) => route.abort());
    await page.reload();
    await expect(page.getByRole('heading', { name: 'Estúdio indisponível agora' })).toBeVisible();

    await context.route('**/estudio/?embed=1', (route) => route.fulfill({ contentType: 'text/html', body: '<h1>Programa</h1>' }));
    await page.reload();
    await expect(page.frameLocator('iframe').getByText('Programa')).toBeVisible();
    await page.evaluate(() => Reflect.deleteProperty(Element.prototype, 'requestFullscreen')); // as on some phones
    await page.getByRole('button', { name: 'Tela cheia' }).click();
    const box = page.locator('iframe');
    await expect.poll(async () => (await box.boundingBox())?.width).toBe(page.viewportSize()?.width);
    await page.getByRole('button', { name: 'Sair da tela cheia' }).click();
    await expect.poll(async () => (await box.boundingBox())?.width).toBeLessThan(1100);
  });
});

test('"Publicar" leads a member to the text and invites a guest', async ({ guest, someone }) => {
  const viewport = { width: 390, height: 700 };
  const { page } = await someone('Ana', { viewport });
  await page.goto('/feira');
  await page.getByRole('link', { name: 'Publicar' }).click();
  await expect(page.getByLabel('Sua publicação')).toBeFocused();

  const visitor = await guest({ viewport });
  await visitor.page.goto('/');
  await visitor.page.getByRole('link', { name: 'Publicar' }).click();
  await expect(visitor.page.getByRole('dialog', { name: 'Publique para a sua cidade' })).toBeVisible();
});
