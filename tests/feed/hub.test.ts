import type { Page } from '@playwright/test';
import { expect, test } from '../support/fixtures';

test.use({ demo: true });

/** A guest has no row of doors: the link opens the sheet with all of them. */
const openHub = (page: Page) => page.getByRole('button', { name: 'Abrir centro da cidade e atalhos' }).click();

test('the doors above the feed fold away for good, and come back', async ({ someone }) => {
  const { page } = await someone('Ana');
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
  await openHub(page);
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
  await openHub(page);
  await expect(page.getByRole('dialog')).toContainText('Ecossistema integrado');
  await expect(tips).toBeHidden();
});

test('tips stand still for those whom moving things disturb', async ({ guest }) => {
  const { page } = await guest({ reducedMotion: 'reduce' });
  await page.clock.install();
  await page.goto('/');
  await openHub(page);
  const tips = page.getByRole('region', { name: 'Momento Voralê' });
  await expect(tips).toContainText('Carro, moto e entrega');
  await page.clock.runFor(30_000);
  await expect(tips).toContainText('Carro, moto e entrega');
});

test('a sponsor greets people on phones once a day, and is counted once', async ({ guest, changeTown }) => {
  const { page, context } = await guest({ viewport: { width: 390, height: 844 }, newcomer: true });
  await context.addInitScript(() => localStorage.setItem('vorale.tour.v1.praca', '1'));
  expect(await (await context.request.get('/api/brands?slot=entrada')).json(), "the demo town's has expired").toEqual({ marcas: [] });
  await changeTown(`UPDATE brands SET ends_at = ${Date.now() + 3_600_000} WHERE slot = 'entrada'`);
  const posted: string[] = [];
  page.on('request', (request) => request.method() === 'POST' && posted.push(new URL(request.url()).pathname));
  await page.clock.install();
  await page.goto('/');
  const splash = page.getByRole('dialog', { name: 'Patrocinador' });
  await expect(splash).toContainText(/Continuar no app · \ds/);
  await page.clock.runFor(6000);
  await expect(splash).toBeHidden();
  expect(posted.filter((path) => path.startsWith('/api/brands'))).toEqual(['/api/brands/views']);

  await page.waitForFunction(() => !history.state.layers); // a step back stops whatever is loading
  const offered = page.waitForResponse('**/api/brands?slot=entrada*');
  await page.reload();
  await offered;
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
