import type { Page } from '@playwright/test';
import { expect } from '../support/fixtures';
import { testScreens } from '../support/screens';

testScreens([
  { name: 'staff sign-in', root: 'main', as: null, at: '/admin', userText: false },
  { name: 'audience', root: '#panel-audiencia', as: 'admin', at: '/admin' },
  { name: 'radar', root: '#panel-radar', as: 'admin', at: '/admin', open: (page) => page.getByRole('tab', { name: 'Radar' }).click() },
  {
    name: 'metrics',
    root: '#panel-metricas',
    as: 'admin',
    at: '/admin',
    userText: false,
    open: (page) => page.getByRole('tab', { name: 'Métricas' }).click(),
  },
  { name: 'staff', root: '#panel-equipe', as: 'admin', at: '/admin', open: (page) => page.getByRole('tab', { name: 'Equipe' }).click() },
  { name: 'users', root: '#panel-users', as: 'admin', at: '/admin', open: (page) => page.getByRole('tab', { name: 'Usuários' }).click() },
  {
    name: 'user record',
    root: '#adm-modal',
    as: 'admin',
    at: '/admin',
    open: async (page) => {
      await page.getByRole('tab', { name: 'Usuários' }).click();
      await page.getByRole('searchbox', { name: 'Buscar usuários' }).fill('@marina');
      await page.getByRole('button', { name: /^Ficha de Marina/ }).click();
    },
  },
  {
    name: 'giving a badge',
    root: 'dialog[open]',
    as: 'admin',
    at: '/admin',
    userText: false,
    open: async (page) => {
      await page.getByRole('tab', { name: 'Usuários' }).click();
      await page
        .getByRole('button', { name: /^Ações para/ })
        .first()
        .click();
      await page.locator('dialog[open] [data-selo]').click();
    },
  },
  {
    name: 'reports',
    root: '#panel-reports',
    as: 'admin',
    at: '/admin',
    open: (page) => page.getByRole('tab', { name: 'Denúncias' }).click(),
  },
  {
    name: 'moderation',
    root: '#panel-moderation',
    as: 'admin',
    at: '/admin',
    open: (page) => page.getByRole('tab', { name: 'Moderação' }).click(),
  },
  {
    name: 'support inbox',
    root: '#panel-papo',
    as: 'admin',
    at: '/admin',
    open: async (page) => {
      await page.getByRole('tab', { name: 'Devu Vave' }).click();
      await page.locator('#papo-lista .row').first().click();
      await expect(page.locator('#papo-dono')).not.toBeEmpty();
    },
  },
  {
    name: 'own access',
    root: '#panel-acesso',
    as: 'admin',
    at: '/admin',
    userText: false,
    open: (page) => page.getByRole('tab', { name: 'Acesso' }).click(),
  },
  {
    name: 'ride desk',
    root: '#panel-trazi',
    as: 'admin',
    at: '/admin',
    open: async (page) => {
      await page.getByRole('tab', { name: /^Trazi/ }).click();
      await page.getByRole('button', { name: 'Devu Vave', exact: true }).first().click();
    },
  },
  {
    name: 'operation',
    root: '#panel-operacao',
    as: 'admin',
    at: '/admin',
    userText: false,
    open: (page) => page.getByRole('tab', { name: 'Operação' }).click(),
  },
  ...['Feira', 'Publicidade', 'Marcas', 'Momentos da Zazur'].map((name) => ({
    name,
    root: '[role=tabpanel]:visible',
    as: 'admin',
    at: '/admin',
    async open(page: Page) {
      await page.getByRole('tab', { name }).click();
      // The forms to add something are folded, and are part of the screen.
      for (const fold of await page.locator('[role=tabpanel]:visible summary').all()) await fold.click();
    },
  })),
  {
    name: 'prices',
    root: '#panel-precos',
    as: 'admin',
    at: '/admin',
    userText: false,
    open: (page) => page.getByRole('tab', { name: 'Preços' }).click(),
  },
  {
    name: 'payments',
    root: '#panel-payments',
    as: 'admin',
    at: '/admin',
    open: (page) => page.getByRole('tab', { name: 'Pagamentos' }).click(),
  },
  {
    name: 'plans',
    root: '#panel-planos',
    as: 'admin',
    at: '/admin',
    open: (page) => page.getByRole('tab', { name: 'Planos Trazi' }).click(),
  },
]);
