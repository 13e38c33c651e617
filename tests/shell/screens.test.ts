import { devices, expect, type Page } from '@playwright/test';
import { type Screen, testScreens } from '../support/screens';

const openMenu = (page: Page) => page.getByRole('button', { name: 'Abrir menu' }).click();

const tourStep = (step: number): Screen => ({
  name: `tour, step ${step}`,
  as: null,
  prepare: (page) => page.addInitScript(() => localStorage.removeItem('vorale.tour.v1.praca')),
  open: (page) => page.getByRole('button', { name: `Ir para o passo ${step}` }).click(),
  root: '#tour',
  userText: false,
});

testScreens([
  { name: 'frame, with a view that is to come', at: '/feira', root: 'body' },
  { name: 'frame of a guest', as: null, at: '/trazi', root: 'body', userText: false },
  {
    name: 'frame on a desktop',
    at: '/eventos',
    desktop: true,
    async open(page) {
      await expect(page.locator('#menu-sponsor')).toContainText('Patrocinado');
      await expect(page.locator('#nav-conta'), 'the whole menu fits the window').toBeInViewport({ ratio: 1 });
    },
    root: 'body',
  },
  { name: 'drawer', at: '/feira', open: openMenu, root: '#menu' },
  {
    name: 'view that failed',
    as: null,
    at: '/entrar',
    prepare: (page) => page.route('**/chunks/signin-*', (route) => route.abort()),
    root: '#view-failure',
    userText: false,
  },
  { name: 'sign-in', as: null, at: '/entrar?erro=provedor', root: '.signin', userText: false },
  {
    name: 'forgotten password',
    as: null,
    at: '/entrar',
    open: (page) => page.getByRole('button', { name: 'Esqueci minha senha' }).click(),
    root: '#form-forgot',
    userText: false,
  },
  {
    name: 'sign-up',
    as: null,
    at: '/cadastro',
    async open(page) {
      await page.getByText('Dados extras').click();
      await page.getByLabel('Mora em condomínio?').selectOption('Sim');
    },
    root: '.signin',
    userText: false,
  },
  {
    name: 'new password',
    as: null,
    at: '/redefinir?token=abc',
    async open(page) {
      const owner = { name: 'Marina Lopes', username: 'marina', contato: 'contato@vorale.example' };
      await page.route('**/api/auth/reset?*', (route) => route.fulfill({ json: owner }));
      await page.reload();
      await expect(page.getByLabel('Senha nova')).toBeVisible();
    },
    root: 'main',
    userText: false,
  },
  {
    name: 'connected accounts',
    at: '/feira',
    async open(page) {
      await page.request.post('/api/auth/login', { data: { login: 'caio', senha: 'vorale123' } });
      await page.reload(); // a page notices the other account by itself, at a moment of its own
      await openMenu(page);
      await page.getByRole('button', { name: 'Contas conectadas' }).click();
      await expect(page.locator('#modal-contas .row')).toHaveCount(2);
    },
    root: '#modal-contas',
  },
  {
    name: 'profile form',
    at: '/feira',
    prepare: (page) =>
      page.route('**/api/session', async (route) => {
        const { user } = await (await route.fetch()).json();
        await route.fulfill({ json: { user: { ...user, profileDone: false } } });
      }),
    root: '#perfil-obrigatorio',
    userText: false, // it is in the fields' values
  },
  {
    name: 'invitation to join',
    as: null,
    at: '/feira',
    open: (page) => page.getByRole('link', { name: 'Publicar' }).click(),
    root: '#guest-auth-modal',
    userText: false,
  },
  {
    name: 'installer',
    at: '/feira?baixar=app',
    open: (page) => page.getByRole('img', { name: 'Código para abrir o instalador' }).waitFor(),
    root: '#modal-baixar-app',
    userText: false,
  },
  {
    name: 'installer on an iPhone',
    at: '/feira?baixar=app',
    options: { userAgent: devices['iPhone 13'].userAgent },
    root: '#modal-baixar-app',
    userText: false,
  },
  {
    name: 'install notice',
    async open(page) {
      await page.waitForFunction(() => 'pwaAvisoAgendar' in window);
      await page.evaluate(() => dispatchEvent(new Event('beforeinstallprompt')));
      await page.locator('#pwa-aviso').waitFor();
    },
    root: '#pwa-aviso',
    userText: false,
  },
  ...[1, 2, 3].map(tourStep),
]);
