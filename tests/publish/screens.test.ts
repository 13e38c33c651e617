import type { Page } from '@playwright/test';
import { photographPath } from '../../tools/photographs';
import { clip } from '../support/files';
import { expect, publish } from '../support/fixtures';
import { type Screen, testScreens } from '../support/screens';
import { attach, chooseStoryFile, openStoryCamera } from './steps';

const tap = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click();
const dialog = (name: string) => (page: Page) => page.getByRole('dialog', { name });

/** Opens a story and pauses it, so that it stays for the checks. */
async function openStory(page: Page, name: string) {
  await tap(page, `Ver foto de ${name}`);
  await tap(page, 'Pausar');
}

/** The panel with all of its tabs opens from a comment form. */
const panelTab =
  (name: string): NonNullable<Screen['open']> =>
  async (page, { account }) => {
    await page.goto(`/post/${await publish(await account('Ana'), { body: 'Olhem só' })}`);
    await tap(page, 'Emojis e figurinhas');
    await page.getByRole('tab', { name }).click();
    await expect(page.locator('#media-pop img').first()).toBeAttached();
  };

testScreens([
  { name: 'closed composer of a guest', as: null, root: '#composer', userText: false },
  {
    name: 'composer with every option',
    root: '#composer',
    userText: false,
    async open(page) {
      await page.getByLabel('Sua publicação').fill('Quem conserta bicicleta?');
      for (const name of ['Estou procurando', 'Enquete']) await tap(page, name);
      await page.locator('#composer').getByRole('button', { name: 'Onde' }).click();
      await attach(page, [photographPath('coffee.png'), photographPath('chelsea.png')]);
      await tap(page, 'Usar esta foto');
      await page.getByRole('img', { name: 'Foto 2' }).waitFor();
      await page.getByText('Fica desfocado').evaluate((last) => last.scrollIntoView()); // clear of the sticky tools
    },
  },
  {
    name: 'composer with a clip that failed',
    root: '#composer',
    userText: false,
    async open(page) {
      await page.route('**/api/upload', (route) => route.abort());
      await attach(page, clip('frevo.mp4', 1));
      await tap(page, 'Publicar vídeo');
      await page.getByText('Não foi possível enviar o vídeo').waitFor();
    },
  },
  { name: 'framing', root: dialog('Enquadrar foto'), userText: false, open: (page) => attach(page, photographPath('coffee.png')) },
  { name: 'emoji', root: '#media-pop', userText: false, open: panelTab('Emojis') },
  { name: 'open stickers', root: '#media-pop', userText: false, open: panelTab('Figurinhas') },
  { name: 'own stickers', root: '#media-pop', userText: false, open: panelTab('Minhas') },
  {
    name: 'sticker editor',
    root: dialog('Criar figurinha'),
    userText: false,
    async open(page, town) {
      await panelTab('Minhas')(page, town);
      await tap(page, 'Criar figurinha');
      await page.getByLabel('Arquivo').setInputFiles(photographPath('chelsea.png'));
      await page.getByLabel('Texto', { exact: true }).fill('Oxe');
    },
  },
  {
    name: 'stories strip',
    root: '#stories',
    userText: 'attributes',
    open: (page) => page.getByRole('button', { name: 'Ver foto de você' }).waitFor(),
  },
  {
    name: 'empty stories strip',
    root: '#stories',
    open: (page) => page.getByRole('link', { name: 'Vovovo na Zazur' }).waitFor(),
    userText: false,
    prepare: (page) => page.route('**/api/stories?*', (route) => route.fulfill({ json: { stories: [] } })),
  },
  {
    name: 'my photos',
    root: dialog('Minhas fotos no Vovovo'),
    userText: 'attributes',
    open: (page) => tap(page, 'Suas fotos').then(() => page.getByRole('img', { name: 'Foto 1' }).waitFor()),
  },
  {
    name: 'my photos of a guest',
    as: null,
    root: dialog('Minhas fotos no Vovovo'),
    userText: false,
    open: (page) => tap(page, 'Suas fotos'),
  },
  { name: 'story viewer', root: '#story-viewer', open: (page) => openStory(page, 'Dandara') },
  { name: 'own story', root: '#story-viewer', open: (page) => openStory(page, 'você') },
  {
    name: 'story sources',
    root: dialog('Postar no Vovovo'),
    userText: false,
    open: (page) => tap(page, 'Suas fotos').then(() => tap(page, '+ Adicionar foto (')),
  },
  {
    name: 'story creation with the dating card',
    root: '#story-create',
    userText: 'attributes',
    async open(page) {
      await chooseStoryFile(page, photographPath('astronaut.png'));
      await expect(page.getByLabel('A minha frase')).toHaveValue(/maré/);
    },
  },
  {
    name: 'camera with an effect',
    root: '#vovovo-camera-modal',
    userText: false,
    open: (page) => openStoryCamera(page).then(() => tap(page, 'Corações')),
  },
  { name: 'match', root: dialog('Deu match!'), open: (page) => openStory(page, 'Helena').then(() => tap(page, '🏹 Flecha')) },
]);
