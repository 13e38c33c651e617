import type { Page } from '@playwright/test';
import { testScreens } from '../support/screens';

const tap = (page: Page, name: string) => page.getByRole('button', { name }).click();
const dialog = (page: Page) => page.getByRole('dialog');

const postsLoaded = (page: Page) => page.locator('#profile-posts article').first().waitFor();

testScreens([
  { name: 'own profile', at: '/perfil', open: postsLoaded, root: '#view-perfil' },
  { name: 'profile', as: null, at: '/perfil?u=%40caio', open: postsLoaded, root: '#view-perfil' },
  {
    name: 'comments on a profile',
    at: '/perfil?u=%40caio',
    async open(page) {
      await page.getByRole('tab', { name: 'Comentários' }).click();
      await page.getByRole('link', { name: 'Abrir conversa' }).first().waitFor();
    },
    root: '#view-perfil',
  },
  {
    name: 'profile without posts',
    at: '/perfil?u=%40vorale',
    open: (page) => page.getByText('Nenhum post por aqui ainda').waitFor(),
    root: '#view-perfil',
  },
  { name: 'own profile as a guest', as: null, at: '/perfil', root: '#view-perfil', userText: false },
  { name: 'profile editor', at: '/perfil', open: (page) => tap(page, 'Editar perfil'), root: '#profile-form-card', userText: 'attributes' },
  {
    name: 'followers',
    at: '/perfil',
    async open(page) {
      await page.getByRole('button', { name: 'Seguidores' }).click();
      await dialog(page).locator('.row').first().waitFor();
    },
    root: dialog,
  },
  {
    name: 'visitors',
    at: '/perfil',
    async open(page) {
      await tap(page, '👣 Visitas');
      await dialog(page).locator('.row').first().waitFor();
    },
    root: dialog,
  },
  { name: 'community links', at: '/perfil', open: (page) => tap(page, 'Minha comunidade'), root: '#perfil-comunidade', userText: false },
  {
    name: 'settings',
    at: '/configuracoes',
    async open(page) {
      await page.getByText('Coluna da direita').click();
      await page.getByRole('switch', { name: 'Curtidas' }).waitFor();
      await page.getByText('Clipes no Rivir').waitFor();
    },
    root: '#view-config',
  },
  {
    name: 'settings of a guest',
    as: null,
    at: '/configuracoes',
    open: (page) => page.getByText('Suporte e sugestões').waitFor(),
    root: '#view-config',
    userText: false,
  },
  { name: 'another handle', at: '/configuracoes', open: (page) => tap(page, 'Trocar o nome de usuário'), root: dialog, userText: false },
  {
    name: 'blocked people',
    at: '/configuracoes',
    async prepare({ request }) {
      const { contacts } = await (await request.get('/api/dm/contacts')).json();
      for (const { sub } of contacts.slice(0, 3)) await request.post(`/api/users/${sub}/block`);
    },
    async open(page) {
      await tap(page, 'Ver lista de pessoas bloqueadas');
      await dialog(page).locator('.row').first().waitFor();
    },
    root: dialog,
  },
  { name: 'privacy policy', as: null, at: '/privacidade', root: 'main', userText: false },
  {
    name: 'cross-posting',
    at: '/transposicao',
    open: (page) => page.locator('#tr-historico article').first().waitFor(),
    root: '#view-transpor',
  },
  {
    name: 'cross-posting: every connection',
    at: '/transposicao',
    async open(page) {
      await page.locator('#tr-historico article').first().waitFor();
      for (const fold of await page.locator('#view-transpor summary').all()) await fold.click();
      await tap(page, 'Mastodon');
      await page.getByLabel('Texto da publicação').fill('Feira de troca no sábado');
      await page.getByText('Plano de transposição').waitFor();
    },
    root: '#view-transpor',
  },
  {
    name: 'cross-posting of a guest',
    as: null,
    at: '/transposicao',
    open: (page) => page.getByText('Conecte suas redes').waitFor(),
    root: '#view-transpor',
    userText: false,
  },
  {
    name: 'partner channels',
    at: '/configuracoes',
    open: (page) => page.getByText('Aguardando sua revisão').scrollIntoViewIfNeeded(),
    root: '#cfg-distribuidor',
  },
  {
    name: 'badge',
    as: 'caio',
    at: '/selo',
    async open(page) {
      await tap(page, 'Gerar Pix');
      await page.getByText('PIX GERADO').waitFor();
    },
    root: '#view-selo',
    userText: false,
  },
  {
    name: 'quick badge checkout',
    as: 'caio',
    at: '/grupos',
    async open(page) {
      await page.getByRole('tab', { name: 'Meus grupos' }).click();
      await page.getByRole('link', { name: 'Ver planos' }).click();
      await page.getByText('17% off').waitFor();
    },
    root: dialog,
    userText: false,
  },
]);
