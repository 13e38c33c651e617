import type { Locator, Page } from '@playwright/test';
import { clip as film } from '../support/files';
import { type Screen, testScreens } from '../support/screens';

interface ListedClip {
  id: number;
  sensitive: string[];
  vertical: boolean;
  product: object | null;
}

/** The first clip of the demo town that fits, and what lies over it after a tap on its slide. */
const clip = (
  name: string,
  fits: (clip: ListedClip) => boolean,
  more: Partial<Screen> = {},
  tap?: (slide: Locator) => Promise<void>,
): Screen => ({
  name,
  root: '#view-flash',
  ...more,
  async open(page: Page) {
    const { flashes } = await (await page.request.get('/api/flash?limit=30')).json();
    const { id } = flashes.find(fits);
    await page.goto(`/flash?v=${id}`);
    const slide = page.locator(`[data-id="${id}"]`);
    await slide.locator('.frame').waitFor();
    await tap?.(slide);
  },
});

const isSelling = ({ product }: ListedClip) => !!product;

const openDebate = (page: Page) => page.getByRole('link', { name: /Abrir: A orla/ }).click();

const openRecorder = (page: Page) => page.getByRole('button', { name: 'Gravar Rivir' }).click();

async function chooseFile(page: Page, file: string) {
  await openRecorder(page);
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Galeria' }).click();
  await (await chooser).setFiles(file);
}

testScreens([
  clip('clip', isSelling),
  clip('clip, horizontal', ({ vertical }) => !vertical),
  clip('clip, sensitive', ({ sensitive }) => sensitive.length > 0),
  clip('clip, comments', isSelling, { root: '#reel-comments' }, (slide) => slide.getByRole('button', { name: 'Comentar' }).click()),
  clip('clip, actions', isSelling, { root: 'dialog.sheet[open]' }, (slide) => slide.locator('.tap').click({ button: 'right' })),
  clip('clip, its author’s others', isSelling, { root: '#flash-lateral' }, (slide) =>
    slide.getByRole('button', { name: 'Ver os clipes deste perfil' }).click(),
  ),
  { name: 'duels', at: '/duelo', root: '#view-duelo' },
  { name: 'debate list', at: '/debate', root: '#debate-lista' },
  {
    name: 'debate form',
    at: '/debate',
    root: '#debate-modal',
    userText: false,
    open: (page) => page.getByRole('button', { name: 'Criar debate' }).click(),
  },
  { name: 'debate room', at: '/debate', root: '#view-debate', open: openDebate },
  {
    name: 'debate questions',
    at: '/debate',
    root: '#view-debate',
    async open(page) {
      await openDebate(page);
      await page.locator('#debate-sala').waitFor();
      const tab = page.getByRole('tab', { name: 'Perguntas' });
      if (await tab.isVisible()) await tab.click(); // a desktop shows both lists
    },
  },
  {
    name: 'debating',
    at: '/debate',
    root: '#view-debate',
    async open(page) {
      const { debate } = await (await page.request.post('/api/flash-debates', { data: { title: 'Praia ou serra?' } })).json();
      await page.goto(`/debate?d=${debate.code}`);
      await page.getByRole('button', { name: 'Entrar no Lado A' }).click();
      await page.locator('.debate-local').waitFor();
    },
  },
  {
    name: 'debate actions',
    at: '/debate',
    root: '#debate-mais',
    userText: false,
    async open(page) {
      await openDebate(page);
      await page.getByRole('button', { name: 'Mais ações' }).click();
    },
  },
  {
    name: 'recorder',
    at: '/flash',
    root: '#flash-recorder',
    userText: false,
    async open(page) {
      await openRecorder(page);
      await page.getByRole('tab', { name: 'Para você' }).waitFor(); // the effects are there
    },
  },
  {
    name: 'clip that could not be sent',
    at: '/flash',
    root: '#flash-recorder',
    userText: false,
    async open(page) {
      await page.route('**/api/upload', (route) => route.abort());
      await chooseFile(page, film('frevo.mp4', 3, '360x640'));
      await page.getByLabel('Legenda').fill('O frevo não para nem na chuva');
      await page.getByRole('button', { name: 'Conteúdo sensível' }).click();
      await page.getByRole('button', { name: 'Publicar Rivir' }).click();
      await page.getByText('Falha de rede').waitFor();
    },
  },
]);
