import { writeFileSync } from 'node:fs';
import { chromium, devices, type Page } from '@playwright/test';
import { findBrowser } from '../../tools/browser';
import { expect, test } from '../support/fixtures';

/** A browser of the tests offers nothing by itself. */
const offer = (page: Page, outcome: 'accepted' | 'dismissed' = 'accepted') =>
  page.evaluate((answer) => {
    const event = new Event('beforeinstallprompt', { cancelable: true });
    dispatchEvent(Object.assign(event, { prompt: async () => {}, userChoice: Promise.resolve({ outcome: answer }) }));
  }, outcome);

const installer = (page: Page) => page.getByRole('dialog', { name: 'Instalar o App Voralê' });

test('a real browser offers to install the app, and the installer has the offer', async ({ town, launchOptions }, info) => {
  const executablePath = findBrowser(true); // the light one knows nothing of apps
  const context = await chromium.launchPersistentContext(info.outputPath('profile'), { ...launchOptions, executablePath });
  const page = await context.newPage();
  await page.goto(`${town.url}/?baixar=app`);
  await expect(installer(page).getByRole('button', { name: 'Instalar Voralê agora (1 toque)' })).toBeVisible();
  await context.close();
});

test('people install the app from the installer', async ({ guest }) => {
  const { page } = await guest();
  await page.goto('/');
  await page.getByRole('button', { name: 'Baixar App' }).first().click();
  const dialog = installer(page);
  await expect(dialog.getByRole('img', { name: 'Código para abrir o instalador' })).toBeVisible();
  const install = dialog.getByRole('button', { name: /^📲/ });
  await install.click();
  await expect(dialog.getByRole('status')).toContainText('clique no ícone de instalar (⊕)');

  await offer(page, 'dismissed');
  await install.click();
  await expect(dialog.getByRole('status')).toHaveText('Instalação cancelada. Você pode tocar no botão novamente quando quiser.');
  await offer(page);
  await install.click();
  await expect(dialog.getByText('✔ Aplicativo Voralê já instalado')).toBeVisible();
  await expect(install).toBeHidden();
});

test('an iPhone is told how it is done', async ({ guest }) => {
  const { userAgent, viewport } = devices['iPhone 13'];
  const { page } = await guest({ userAgent, viewport });
  await page.goto('/?baixar=app');
  const dialog = installer(page);
  await expect(dialog.getByRole('tab', { name: 'iPhone' })).toHaveAttribute('aria-selected', 'true');
  await expect(dialog.getByText('Adicionar à Tela de Início')).toBeVisible();
  await expect(dialog.getByRole('button', { name: 'Permitir ligações e avisos' }), 'notices come with the app').toBeHidden();
  await expect(dialog.getByRole('img')).toBeHidden();
  await page.goBack();
  await expect(dialog).toBeHidden();
});

test('the package for Android is a file to keep, and a store takes its place', async ({ guest, ownServer }, info) => {
  const file = info.outputPath('app.apk');
  writeFileSync(file, Buffer.alloc(3 * 1024 * 1024));
  const server = await ownServer({ ANDROID_PACKAGE: file });
  const { page, context } = await guest({ baseURL: server.url });
  await page.goto('/?baixar=app');
  const link = page.getByRole('link', { name: 'Vorale.apk (3 MB)' });
  const [download] = await Promise.all([page.waitForEvent('download'), link.click()]);
  expect(download.suggestedFilename()).toBe('Vorale.apk');
  expect(await download.failure()).toBeNull();

  const playStoreUrl = 'https://play.example/vorale';
  await context.route('**/api/app/download-info', (route) => route.fulfill({ json: { android: { playStoreUrl, disponivel: true } } }));
  await page.reload();
  await expect(page.getByRole('link', { name: 'Google Play Store' })).toHaveAttribute('href', playStoreUrl);
  await expect(link).toBeHidden();
  await expect(page.getByRole('button', { name: /^📲/ })).toBeHidden();
});

test('phones are invited to install the app, and not again for a month after a no', async ({ guest }) => {
  const { page } = await guest({ viewport: { width: 800, height: 800 } });
  await page.clock.install();
  await page.goto('/');
  await page.waitForFunction(() => 'pwaAvisoAgendar' in window);
  const notice = page.getByRole('region', { name: 'Instalar o Voralê' });
  const offerAndWait = async () => {
    await offer(page);
    await page.clock.fastForward(4000);
  };
  await offerAndWait();
  await expect(notice).toBeVisible();
  await page.setViewportSize({ width: 821, height: 800 });
  await expect(notice).toBeHidden();
  await page.setViewportSize({ width: 800, height: 800 });

  await notice.getByRole('button', { name: 'Agora não' }).click();
  for (const [days, shown] of [
    [29, false],
    [2, true],
  ] as const) {
    await page.clock.fastForward(days * 24 * 3_600_000);
    await offerAndWait();
    await expect(notice).toBeVisible({ visible: shown });
  }
  await notice.getByRole('button', { name: 'Instalar' }).click();
  await expect(notice).toBeHidden();
});
