import type { Page } from '@playwright/test';
import { expect, test } from '../support/fixtures';
import { hold, letGo } from './talking';

test.use({ demo: true, permissions: ['clipboard-read', 'clipboard-write'] });

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const joined = (page: Page) => page.locator('#radio-canal-nome');

async function joinFromCard(page: Page, name: string) {
  await page.goto('/radio');
  await page.getByLabel('Escolha sua cidade').selectOption('Recife');
  await page.locator('#radio-cards').getByRole('button', { name }).click();
  await expect(page.locator('#radio-painel')).toBeVisible();
}

async function openDirectory(page: Page, tab: string) {
  await press(page, 'Mais rádios');
  await page.getByRole('tab', { name: tab }).click();
}

test('whoever follows a channel learns on any screen that somebody speaks there, and is one tap away', async ({ resident }) => {
  const [marina, caio] = [await resident('marina'), await resident('caio')];
  await caio.page.goto('/radio');
  await expect(caio.page.locator('#radio-favoritas')).toContainText('Rádio Recife');
  await caio.page
    .getByRole('link', { name: 'Serviços' })
    .or(caio.page.getByRole('link', { name: 'Eventos' }))
    .first()
    .click();
  await joinFromCard(marina.page, 'Rádio da Cidade');
  await hold(marina.page);
  await expect(caio.page.getByText('📻 Rádio Recife está movimentado — Marina Albuquerque está falando.')).toBeVisible();
  await expect(caio.page.getByRole('img', { name: 'canal movimentado' })).toBeVisible();

  await caio.page.goBack();
  const strip = caio.page.locator('#radio-favoritas').getByRole('button', { name: 'Rádio Recife' });
  await expect(strip).toContainText('no ar');
  await expect(caio.page.locator('#radio-alerta')).toContainText('Marina Albuquerque falando');
  await caio.page.locator('#radio-alerta').click();
  await expect(joined(caio.page)).toHaveText('Rádio Recife');
  await expect(strip).toHaveAttribute('aria-current', 'true');
  await expect(caio.page.getByRole('img', { name: 'canal movimentado' })).toBeHidden(); // it is about the channels where one is not
  await letGo(marina.page);
  await expect(strip).not.toContainText('no ar');
});

test('a call for help stands above everything else', async ({ resident }) => {
  const [marina, caio] = [await resident('marina'), await resident('caio')];
  await caio.page.goto('/radio');
  await expect(caio.page.locator('#radio-cards')).toContainText('Escolha sua cidade acima');
  await caio.page.getByLabel('Escolha sua cidade').selectOption('Recife');
  await joinFromCard(marina.page, 'Ajuda e Socorro');
  await hold(marina.page);
  await expect(caio.page.locator('#radio-alerta')).toContainText('Marina Albuquerque está pedindo ajuda agora');
  await expect(caio.page.locator('#radio-cards')).toContainText('PEDINDO AJUDA');
});

test('after a cut in which the server has forgotten the listener, they are back in the same channel', async ({ resident }) => {
  const { page } = await resident('marina');
  await joinFromCard(page, 'Ajuda e Socorro');
  await page.route('**/api/radio/poll*', (route) => route.abort());
  await expect(page.getByText('Sem conexão. Tentando reconectar…')).toBeVisible();
  await page.request.post('/api/radio/sinal', { data: { acao: 'sair', canal: 'socorro:recife-pe' } });
  await page.unroute('**/api/radio/poll*');
  await expect(page.getByText('Conexão restabelecida.')).toBeVisible();
  expect(await page.evaluate(() => document.querySelector('#radio-canal-nome')?.checkVisibility())).toBe(true);
  await expect(joined(page)).toHaveText('Ajuda e Socorro');
});

test('a room is made, and entered by its invitation', async ({ resident, guest }) => {
  const marina = await resident('marina');
  await marina.page.goto('/radio');
  await openDirectory(marina.page, 'Salas');
  await marina.page.getByText('Criar sala por convite').click();
  await marina.page.getByLabel('Nome da sala').fill(' Oi ');
  await press(marina.page, 'Criar sala e pegar convite');
  await expect(marina.page.getByText('Dê um nome à sua sala.')).toBeVisible();
  await marina.page.getByLabel('Nome da sala').fill('Mecânicos do Centro');
  await press(marina.page, 'Criar sala e pegar convite');
  await expect(marina.page.getByText('Sala criada e convite copiado — mande para quem quiser.')).toBeVisible();
  await expect(joined(marina.page)).toHaveText('Mecânicos do Centro');
  const invitation = new URL(await marina.page.evaluate(() => navigator.clipboard.readText()));

  // Somebody who is not signed in does so first, and comes back to the invitation.
  const { page } = await guest();
  await page.goto(invitation.pathname + invitation.search);
  await page.locator('#radio-cards').getByRole('link', { name: 'Entrar na Voralê' }).click();
  await page.getByRole('textbox', { name: 'Usuário ou e-mail' }).fill('caio');
  await page.getByLabel('Senha', { exact: true }).fill('vorale123');
  await page.getByLabel('Senha', { exact: true }).press('Enter');
  await expect(page.getByText('Convite aceito — você entrou em Mecânicos do Centro.')).toBeVisible();
  await expect(page).toHaveURL(/\/radio$/);
  await expect(joined(page)).toHaveText('Mecânicos do Centro');

  await openDirectory(page, 'Salas');
  await expect(page.locator('#radio-lista')).toContainText('2 ouvintes');
  await expect(page.getByRole('button', { name: 'Convidar' })).toBeHidden();
  await page.getByText('Criar sala por convite').click();
  await expect(page.getByText('Criar sala é exclusivo de assinantes')).toBeVisible();
});

test('every channel is found by its name or place', async ({ resident }) => {
  const { page } = await resident('marina');
  await page.route('**/api/radio/canais', (route) => route.abort());
  await page.goto('/radio');
  await openDirectory(page, 'Bairros');
  await expect(page.locator('#radio-lista')).toContainText('Não deu para carregar os canais.');
  // The screen also tries again by itself, and would take the button away: that request gets no answer.
  await new Promise<void>((resolve) => void page.route('**/api/radio/canais', () => resolve(), { times: 1 }));
  await page.route('**/api/radio/canais', (route) => route.continue());
  await page.locator('#radio-lista').getByRole('button', { name: 'Tentar de novo' }).click();
  await page.getByLabel('Buscar canal').fill(' OLINDA ');
  await expect(page.locator('#radio-lista').getByRole('button')).toHaveText([/Carmo/]);
  await page.getByRole('tab', { name: 'Estados' }).click();
  await page.getByLabel('Buscar canal').fill('ceara');
  await expect(page.locator('#radio-lista').getByRole('button')).toHaveText([/Ceará/]);
  await page.getByLabel('Buscar canal').fill('');
  await page.getByRole('tab', { name: 'Bairros' }).click();
  await page.getByText('Criar canal de bairro').click();
  await page.getByLabel('Cidade do bairro').selectOption('Recife');
  await page.getByLabel('Nome do bairro').fill('  Várzea ');
  await page.route('**/api/radio/canal', (route) => route.abort(), { times: 1 });
  await press(page, 'Criar canal');
  await expect(page.getByText('Não deu para criar o canal.')).toBeVisible();
  await press(page, 'Criar canal');
  await expect(joined(page)).toHaveText('Várzea');
  await expect(page.locator('#radio-canal-meta')).toContainText('Recife');
});
