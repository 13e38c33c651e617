import type { Page } from '@playwright/test';
import { expect, test } from '../support/fixtures';

const newcomer = { newcomer: true, viewport: { width: 1280, height: 800 } };
const tour = (page: Page) => page.getByRole('dialog', { name: /Zazur|Tudo começa/ });
const seen = (page: Page) =>
  page.evaluate(() =>
    Object.keys(localStorage)
      .filter((name) => name.startsWith('vorale.tour'))
      .sort(),
  );

test('a newcomer is shown around once, by keyboard as well', async ({ guest }) => {
  const { page } = await guest(newcomer);
  await page.goto('/');
  const card = tour(page);
  await expect(card).toContainText('1 de 3');
  const close = card.getByRole('button', { name: 'Fechar o tour' });
  const next = card.getByRole('button', { name: 'Próximo' });
  await expect(close).toBeFocused();
  await page.keyboard.press('Shift+Tab');
  await expect(next).toBeFocused();
  await page.keyboard.press('Tab');
  await expect(close).toBeFocused();

  await page.keyboard.press('ArrowLeft');
  await expect(card).toContainText('1 de 3');
  await page.keyboard.press('ArrowRight');
  await card.getByRole('button', { name: 'Stories' }).click();
  await expect(card.getByRole('status')).toHaveText('Fotos e vídeos que somem depois de 24 horas.');
  const backLeft = async () => (await card.getByRole('button', { name: 'Voltar' }).boundingBox())?.x;
  const before = await backLeft();
  await next.click();
  await expect(card).toBeFocused(); // the button has gone
  expect(await backLeft(), 'a second tap does not go back').toBe(before);
  await page.keyboard.press('ArrowRight');
  await expect(card).toContainText('3 de 3');

  await card.getByRole('link', { name: 'Rivir' }).click();
  await expect(page).toHaveURL('/flash');
  await expect(card).toBeHidden();
  expect(await seen(page)).toEqual(['vorale.tour.v1.flash', 'vorale.tour.v1.praca']);
});

test('the tour leads a guest to an account and lets a member begin', async ({ guest, someone }) => {
  const { page } = await guest(newcomer);
  await page.goto('/');
  await tour(page).getByRole('button', { name: 'Ir para o passo 3' }).click();
  await tour(page).getByRole('link', { name: 'Criar minha conta' }).click();
  await expect(page.getByRole('tab', { name: 'Fazer cadastro' })).toHaveAttribute('aria-selected', 'true');

  const ana = await someone('Ana', newcomer);
  await ana.page.goto('/');
  await tour(ana.page).getByRole('button', { name: 'Ir para o passo 3' }).click();
  await tour(ana.page).getByRole('button', { name: 'Começar a usar' }).click();
  await expect(tour(ana.page)).toBeHidden();
  expect(await seen(ana.page)).toEqual(['vorale.tour.v1.praca']);
});

test('going back puts the tour off, and it covers nothing that somebody has opened', async ({ guest }) => {
  const { page } = await guest(newcomer);
  await page.clock.install();
  await page.goto('/?baixar=app');
  await expect(page.getByRole('dialog', { name: 'Instalar o App Voralê' })).toBeVisible();
  await page.waitForLoadState('networkidle');
  await page.clock.fastForward(1000);
  await expect(tour(page)).toBeHidden();
  await page.keyboard.press('Escape');

  const home = page.getByRole('link', { name: 'Voralê, início' });
  await home.click();
  await expect(tour(page)).toBeVisible();
  await page.goBack();
  await expect(tour(page)).toBeHidden();
  expect(await seen(page)).toEqual([]);
  await home.click();
  await expect(tour(page)).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(tour(page)).toBeHidden();
  expect(await seen(page)).toEqual(['vorale.tour.v1.praca']);
});

test('the tour waits until the welcome after signing up has been read', async ({ guest }) => {
  const { page } = await guest(newcomer);
  await page.goto('/cadastro');
  await page.getByLabel('Nome completo').fill('Ana');
  await page.getByLabel('Sua cidade').selectOption('Olinda');
  await page.getByLabel('Celular com DDD').fill('81 99999-0001');
  await page.getByLabel('Senha de acesso').fill('segredo123');
  await page.getByRole('button', { name: 'Criar minha conta na Voralê' }).click();
  const welcome = page.getByText('Conta criada com sucesso!');
  await expect(welcome).toBeVisible();
  await expect(tour(page)).toBeVisible();
  expect(await welcome.isVisible()).toBe(false);
});

test('a seen tour can be opened again, one at a time, and closed without counting as seen', async ({ guest }) => {
  const { page } = await guest();
  await page.goto('/selo'); // it has no tour of its own, which would open once all are forgotten
  await page.waitForFunction(() => window.VoraleTour);
  await page.evaluate(() => {
    for (const app of ['unknown', 'praca', 'papo']) window.VoraleTour?.abrir(app, false);
    localStorage.clear();
  });
  await expect(page.getByRole('dialog')).toHaveAccessibleName('A Zazur é o centro da Voralê');
  await page.evaluate(() => window.VoraleTour?.fechar(false));
  await expect(page.getByRole('dialog')).toBeHidden();
  expect(await seen(page)).toEqual([]);
});
