import type { Page } from '@playwright/test';
import { testScreens } from '../support/screens';

const openDebate = (page: Page) => page.getByRole('link', { name: /Abrir: A orla/ }).click();

testScreens([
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
      await page.getByRole('tab', { name: 'Perguntas' }).click();
    },
  },
  {
    name: 'debating',
    at: '/debate',
    root: '#view-debate',
    async open(page) {
      await openDebate(page);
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
]);
