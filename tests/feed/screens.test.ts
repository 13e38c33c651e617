import type { Page } from '@playwright/test';
import { expect } from '../support/fixtures';
import { testScreens } from '../support/screens';

const tap = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click();
const dialog = (name: string | RegExp) => (page: Page) => page.getByRole('dialog', { name });
const loaded = (page: Page) => expect(page.locator('#feed')).toHaveAttribute('aria-busy', 'false');

/** The extras among the first posts come last. */
async function wholeFeed(page: Page, ...extras: string[]) {
  await loaded(page);
  for (const extra of ['.eco', ...extras]) await expect(page.locator(`#feed ${extra}`).first()).toBeAttached();
  await expect(page.locator('#btn-reabrir-praca-hub')).toBeAttached();
}

async function openBusiestPost(page: Page) {
  const { hot } = await (await page.request.get('/api/trending')).json();
  await page.goto(`/post/${hot[0].id}`);
  await expect(page.locator('.comment').first()).toBeVisible();
}

async function openColumn(page: Page) {
  await expect(page.locator('#aside-convidar')).toBeAttached();
  await tap(page, /por aqui/);
}

async function columnLoaded(page: Page) {
  for (const list of ['#destaques-list', '#suggested-people']) await expect(page.locator(`${list} .row`).first()).toBeVisible();
}

async function filterBoard(page: Page, kind: string) {
  await tap(page, 'Filtrar o mural');
  await tap(page, kind);
  await loaded(page);
}

testScreens([
  { name: 'feed', open: (page) => wholeFeed(page), root: '#view-plaza' },
  { name: 'feed of a city', at: '/?city=recife-pe', open: (page) => wholeFeed(page, '.promo'), root: '#view-plaza' },
  {
    name: 'feed of a guest',
    as: null,
    open: (page) => wholeFeed(page, '#guest-flash-box', '#guest-eco-inline', '#guest-feed-wall'),
    root: '#view-plaza',
  },
  { name: 'listings in the feed', open: (page) => filterBoard(page, 'Feira'), root: '#feed' },
  { name: 'requests in the feed', open: (page) => filterBoard(page, 'Procura-se'), root: '#view-plaza' },
  {
    name: 'following, as a guest',
    as: null,
    async open(page) {
      await page.getByRole('tab', { name: 'Seguindo' }).click();
      await expect(page.getByRole('link', { name: 'Entrar na Voralê' })).toBeVisible();
    },
    root: '#feed',
    userText: false,
  },
  { name: 'filters', open: (page) => tap(page, 'Filtrar o mural'), root: '#board-sheet', userText: false },
  { name: 'cities', open: (page) => tap(page, 'trocar de cidade'), root: '#cities', userText: false },
  {
    name: 'hub',
    async open(page) {
      await tap(page, 'Mais atalhos');
      await expect(page.getByRole('region', { name: 'Momento Voralê' })).toBeVisible();
    },
    root: '#praca-hub-sheet',
  },
  {
    name: 'sponsor at the entrance',
    as: null,
    async prepare(page) {
      const { marcas } = await (await page.request.get('/api/brands?slot=canto&city=')).json();
      await page.route('**/api/brands?slot=entrada*', (route) => route.fulfill({ json: { marcas } }));
      await page.addInitScript('window.setInterval = () => 0'); // its countdown stands still
    },
    root: dialog('Patrocinador'),
  },
  { name: 'trending', open: (page) => tap(page, 'Em alta agora'), root: '#trending-sheet:has(.row)' },
  { name: 'column as a sheet', open: (page) => openColumn(page).then(() => columnLoaded(page)), root: '#column' },
  { name: 'column', desktop: true, open: columnLoaded, root: '#column' },
  {
    name: 'boost rules',
    open: (page) => openColumn(page).then(() => tap(page, 'Ver regras')),
    root: dialog(/Impulsionamento/),
    userText: false,
  },
  {
    name: 'discover',
    async open(page) {
      await tap(page, 'Buscar na Voralê');
      const sections = page.locator('#descubra-lista-busca details');
      await expect(sections).toHaveCount(5);
      for (const section of await sections.all()) await section.locator('summary').click();
      await expect(sections.filter({ has: page.locator('.row:not(summary), [data-locate]') })).toHaveCount(5);
    },
    root: '#search-panel',
  },
  {
    name: 'search',
    as: null,
    async open(page) {
      await tap(page, 'Buscar na Voralê');
      await page.getByRole('searchbox').fill('mar');
      await expect(page.getByRole('search').getByRole('heading', { level: 2 })).toContainText([/Pessoas/, /Grupos/, /Publicações/]);
    },
    root: '#search-panel',
  },
  { name: 'post', open: (page) => openBusiestPost(page).then(() => tap(page, 'Responder')), root: '#view-post' },
  { name: 'post, as a guest', as: null, open: openBusiestPost, root: '#view-post' },
  { name: 'post options', open: (page) => tap(page, 'Opções'), root: dialog('Opções do post'), userText: false },
  { name: 'share', open: (page) => tap(page, 'Compartilhar'), root: '#share-sheet' },
  { name: 'gallery', open: (page) => tap(page, 'Abrir foto 1 de'), root: dialog('Fotos'), userText: false },
  { name: 'invitation to join', as: null, open: (page) => tap(page, 'Curtir'), root: '#guest-auth-modal', userText: false },
  { name: 'city', at: '/cidade/recife-pe', root: '#view-cidade:has(#cidade-grupos .row)' },
]);
