import { expect, test, workerReady } from '../support/fixtures';

test('a view whose script cannot be fetched says so, and another try opens it', async ({ guest }) => {
  const { page, context } = await guest();
  await page.goto('/feira');
  await page.waitForLoadState('networkidle');
  await context.setOffline(true);
  await page.getByRole('link', { name: 'Cadastre-se' }).click();
  const main = page.getByRole('main');
  const retry = main.getByRole('button', { name: 'Tentar de novo' });
  await expect(main).toContainText('Sem conexão com a Voralê.');

  await retry.click();
  await expect(page.locator('.toast', { hasText: 'Sem conexão com a Voralê.' }), 'no error page of the browser').toBeVisible();
  await context.setOffline(false);
  await retry.click();
  await expect(page.getByRole('heading', { name: 'Criar sua conta na Voralê' })).toBeVisible();

  await page.route('**/chunks/signin-*', () => {}); // a line on which it does not arrive
  await page.clock.install();
  await page.goto('/entrar');
  await expect(page.getByRole('heading', { name: 'Entrar' })).toBeVisible();
  await page.clock.fastForward(10_000);
  await expect(page.getByText('A conexão está lenta')).toBeVisible();
});

test('a view that has a phone to itself has it while it loads, unless people may want to go on', async ({ guest }) => {
  const { page } = await guest({ viewport: { width: 390, height: 844 } });
  const bar = page.getByRole('banner');
  await page.clock.install();
  await page.route('**/chunks/request-*', () => {}); // a line on which it does not arrive
  await page.goto('/corrida');
  await expect(page.getByRole('heading', { name: 'Corrida' })).toBeVisible();
  await expect(bar).toBeHidden();
  await page.clock.fastForward(10_000);
  await expect(bar).toBeVisible();

  await page.route('**/chunks/*', (route) => route.abort());
  await page.goto('/entrar');
  await expect(page.getByText('Recarregue a página.')).toBeVisible();
});

test('a control whose script cannot be fetched says so, and a second tap reloads the page', async ({ guest }) => {
  const { page } = await guest();
  const script = '**/chunks/installer-*';
  await page.route(script, (route) => route.abort());
  await page.goto('/feira');
  const install = page.getByRole('banner').getByRole('button', { name: 'Baixar App' });
  await install.click();
  await expect(page.locator('.toast', { hasText: 'Sem conexão com a Voralê.' })).toBeVisible();

  await Promise.all([page.waitForEvent('load', { timeout: 10_000 }), install.click()]);
  await page.unroute(script);
  await install.click();
  await expect(page.getByRole('dialog', { name: 'Instalar o App Voralê' })).toBeVisible();
});

test("the first screen's code is one chunk", async ({ town, request }) => {
  const markup = await (await request.get(town.url)).text();
  expect(markup.match(/<link rel="modulepreload"/g)).toHaveLength(1);
});

test('the first frame waits for scripts that are on the device, and for no others', async ({ guest }) => {
  const { page, context } = await guest({ serviceWorkers: 'allow' });
  await page.addInitScript(`requestAnimationFrame(() => console.debug('First view:', document.body.dataset.app ?? 'none'))`);
  const firstView = () =>
    page.waitForEvent('console', (message) => message.text().startsWith('First view:')).then((message) => message.text());

  const view = firstView();
  await page.route('**/chunks/*', async (route) => {
    await view;
    await route.continue();
  });
  await page.goto('/');
  expect(await view).toBe('First view: none');

  await page.unroute('**/chunks/*');
  await workerReady(page);
  expect((await Promise.all([firstView(), page.reload()]))[0]).toBe('First view: plaza');

  // After an update the worker has none of the new scripts.
  await page.evaluate(async () => Promise.all((await caches.keys()).map((name) => caches.delete(name))));
  await context.route('**/chunks/*', () => {}); // a line on which they do not arrive
  expect((await Promise.all([firstView(), page.reload({ waitUntil: 'commit' })]))[0]).toBe('First view: none');
});

test('the page starts while the session and the cities hang, and takes them when they come', async ({ someone }) => {
  const { page } = await someone('Ana');
  await page.goto('/feira');
  await expect(page.getByRole('button', { name: 'Sair' })).toBeVisible();
  const hanging = /\/api\/(session|cities)$/;
  let answering = false;
  await page.route(hanging, (route) => answering && route.continue());
  await page.goto('/?city=olinda-pe&baixar=app');
  await expect(page.getByRole('dialog', { name: 'Instalar o App Voralê' }), 'the last step of the start').toBeVisible();
  await page.keyboard.press('Escape');
  const warning = page.getByText('Não deu para abrir sua conta');
  await expect(warning).toBeVisible();

  answering = true;
  await expect(page.getByRole('button', { name: 'Sair' })).toBeVisible();
  await expect(warning).toBeHidden();
  await expect(page.getByRole('button', { name: 'Olinda, trocar de cidade' })).toBeVisible();
});

test('the page works where the browser refuses all storage', async ({ guest }) => {
  const { page } = await guest({ colorScheme: 'light' });
  await page.addInitScript(() => {
    const get = () => {
      throw new DOMException('Access is denied', 'SecurityError');
    };
    for (const name of ['localStorage', 'sessionStorage']) Object.defineProperty(window, name, { get });
  });
  await page.goto('/');
  await page.getByRole('button', { name: 'Fechar o tour' }).click();
  await page.getByRole('button', { name: 'Mudar para modo escuro' }).click();
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'dark');
});

test('the page of a view names files that exist, those of a panel among them', async ({ guest }) => {
  const { context } = await guest();
  for (const [address, file] of [
    ['/feira', '/chunks/browse-'],
    ['/motorista', '/chunks/driver-'],
  ]) {
    const { link = '' } = (await context.request.get(address as string)).headers();
    expect(link).toContain(file);
    for (const [, named = ''] of link.matchAll(/<(.+?)>/g)) await expect(await context.request.get(named)).toBeOK();
  }
});
