import type { Page } from '@playwright/test';
import { expect, type Town } from '../support/fixtures';
import { testScreens } from '../support/screens';

const join = async (page: Page, channel = 'cidade:recife-pe') => {
  await page.waitForFunction(() => window.Radio);
  await page.evaluate((key) => window.Radio?.entrar(key), channel);
  await expect(page.locator('#radio-painel')).toBeVisible();
};

/** Somebody else takes the floor, without a page. */
async function speak({ account }: Town, channel = 'cidade:recife-pe') {
  const { context } = await account('Beto <i>"Neto"</i>');
  for (const acao of ['entrar', 'pedir']) await context.request.post('/api/radio/sinal', { data: { acao, canal: channel } });
  const askForEvents = async (): Promise<void> => void (await context.request.get('/api/radio/poll').then(askForEvents, () => {})); // until the test ends
  void askForEvents();
}

const openNotes = (page: Page) => page.getByRole('tab', { name: 'Recados no Ar' }).click();

async function record(page: Page) {
  await openNotes(page);
  await page.getByRole('button', { name: 'Gravar recado' }).click();
  await page.getByRole('button', { name: 'Iniciar' }).click();
  await expect(page.locator('#rna-timer')).toHaveText('00:02');
}

testScreens([
  { name: 'radio switched off', at: '/radio', root: '#view-radio', userText: false },
  { name: 'radio of a guest', as: null, at: '/radio', root: '#view-radio', userText: false },
  { name: 'radio on a free channel', at: '/radio', open: (page) => join(page), root: '#view-radio' },
  {
    name: 'radio while somebody speaks',
    at: '/radio',
    async open(page, town) {
      await join(page);
      await speak(town);
      await expect(page.locator('#radio-ptt')).toContainText('CANAL OCUPADO');
    },
    root: '#view-radio',
  },
  {
    name: 'radio on a desktop',
    at: '/radio',
    async open(page, town) {
      await join(page);
      await speak(town);
      await expect(page.locator('#radio-falante')).toContainText('está falando');
    },
    root: '#view-radio',
    desktop: true,
  },
  {
    name: 'mini player',
    at: '/radio',
    async open(page) {
      await join(page);
      await page.getByRole('link', { name: 'Zazur' }).click();
    },
    root: '#radio-mini',
    userText: false,
  },
  { name: 'voice notes', at: '/radio', open: openNotes, root: '#recados-no-ar', userText: false },
  { name: 'recording a voice note', at: '/radio', open: record, root: '#rna-recorder', userText: false },
  {
    name: 'recorded voice note',
    at: '/radio',
    async open(page) {
      await record(page);
      await page.getByRole('button', { name: 'Parar' }).click();
      await expect(page.locator('#rna-preview')).toBeVisible();
    },
    root: '#recados-no-ar',
    userText: false,
  },
  {
    name: 'note of a turn on the air',
    at: '/radio',
    async open(page) {
      await join(page);
      await page.locator('#radio-ptt').hover();
      await page.mouse.down();
      await expect(page.locator('#radio-falante')).toContainText('00:02');
      await page.mouse.up();
      await page.getByRole('button', { name: 'Deixar meu recado na Zazur' }).click();
    },
    root: '#recado-sheet',
    userText: false,
  },

  ...['Bairros', 'Meus canais', 'Salas', 'Privadas'].map((tab) => ({
    name: `more radios: ${tab.toLowerCase()}`,
    at: '/radio',
    async open(page: Page) {
      await page.getByRole('button', { name: 'Mais rádios' }).click();
      await page.getByRole('tab', { name: tab }).click();
      await expect(page.locator('#radio-lista [data-canal]').first()).toBeVisible();
      for (const creation of await page.locator('#radio-sheet summary:visible').all()) await creation.click();
    },
    root: '#radio-sheet',
  })),
  {
    name: 'call for help',
    at: '/radio',
    prepare: (_, town) => speak(town, 'socorro:recife-pe'),
    async open(page) {
      await page.getByLabel('Escolha sua cidade').selectOption('recife-pe');
      await expect(page.locator('#radio-alerta')).toContainText('está pedindo ajuda agora');
    },
    root: '#ra-app-amador',
  },
]);
