import { expect, test } from '../support/fixtures';

test.use({ demo: true });

test('the doors above the feed fold away for good, and come back', async ({ guest }) => {
  const { page } = await guest();
  await page.goto('/');
  const hub = page.locator('#praca-destaque-hub');
  await hub.getByRole('button', { name: 'Recolher atalhos da Zazur' }).click();
  await expect(hub).toBeHidden();
  await page.reload();
  await expect(page.getByRole('article').first()).toBeVisible();
  await expect(hub).toBeHidden();
  await page.getByRole('button', { name: 'Abrir centro da cidade e atalhos' }).click();
  await expect(hub.getByRole('link', { name: /Profissionais/ }).first()).toBeVisible();
});

test('tips take turns while nobody reads them, and closed they stay away', async ({ guest }) => {
  const { page } = await guest({ reducedMotion: 'no-preference' });
  await page.clock.install();
  await page.goto('/');
  const tips = page.getByRole('region', { name: 'Momento Voralê' });
  await expect(tips).toContainText('Carro, moto e entrega');
  await page.clock.runFor(9500);
  await expect(tips).toContainText('Rádio de bairro');
  await tips.hover();
  await page.clock.runFor(30_000);
  await expect(tips).toContainText('Rádio de bairro');
  await tips.getByRole('button', { name: 'Ver dica: Eventos' }).click();
  await expect(tips.getByRole('link')).toHaveAttribute('href', '/eventos');

  await tips.getByRole('button', { name: 'Ocultar as dicas por agora' }).click();
  await page.reload();
  await expect(page.locator('#praca-destaque-hub')).toContainText('Recolher');
  await expect(tips).toBeHidden();
});

test('tips stand still for those whom moving things disturb', async ({ guest }) => {
  const { page } = await guest({ reducedMotion: 'reduce' });
  await page.clock.install();
  await page.goto('/');
  const tips = page.getByRole('region', { name: 'Momento Voralê' });
  await expect(tips).toContainText('Carro, moto e entrega');
  await page.clock.runFor(30_000);
  await expect(tips).toContainText('Carro, moto e entrega');
});

test('a sponsor greets people on phones once a day, and is counted once', async ({ guest }) => {
  const { page, context } = await guest({ viewport: { width: 390, height: 844 }, storageState: undefined });
  await context.addInitScript(() => localStorage.setItem('vorale.tour.v1.praca', '1'));
  const told: string[] = [];
  page.on('request', (request) => request.method() === 'POST' && told.push(new URL(request.url()).pathname));
  await page.clock.install();
  await page.goto('/');
  const splash = page.getByRole('dialog', { name: 'Patrocinador' });
  await expect(splash).toContainText(/Continuar no app · \ds/);
  await page.clock.runFor(6000);
  await expect(splash).toBeHidden();
  expect(told.filter((path) => path.startsWith('/api/brands'))).toEqual(['/api/brands/3/view']);

  await page.waitForFunction(() => !history.state.layers); // a step back stops whatever is loading
  await page.reload();
  await expect(page.locator('#praca-destaque-hub')).toContainText('Recolher');
  await page.waitForLoadState('networkidle');
  await expect(splash).toBeHidden();
});

test('an address that a sponsor typed leads to the web or nowhere', async ({ guest }) => {
  const { page, context } = await guest();
  for (const [link, href] of [
    ['https://cafe.example/menu', 'https://cafe.example/menu'],
    ['/eventos', '/eventos'],
    ['javascript:alert(1)', null],
    ['//cafe.example', null],
  ] as const) {
    await context.route('**/api/brands?**', (route) => route.fulfill({ json: { marcas: [{ id: 1, nome: 'Café', logo: null, link }] } }));
    await page.goto('/');
    const corner = page.getByRole('region', { name: 'Marca patrocinadora' });
    await expect(corner).toContainText('Café');
    if (href) await expect(corner.getByRole('link')).toHaveAttribute('href', href);
    else await expect(corner.getByRole('link')).toHaveCount(0);
  }
});
