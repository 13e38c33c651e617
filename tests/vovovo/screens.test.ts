import type { Page } from '@playwright/test';
import { testScreens } from '../support/screens';

const openProfile = async (page: Page) => {
  await page.getByRole('tab', { name: 'Meu Perfil' }).click();
  await page.getByRole('button', { name: 'Adicionar', exact: true }).first().waitFor();
};

const openTab = (name: string) => (page: Page) => page.getByRole('tab', { name }).click();

const openDetail = (page: Page) => page.getByRole('button', { name: 'Ver perfil completo' }).click();

testScreens([
  {
    name: 'deck',
    at: '/vovovo',
    root: '#view-vovovo',
    open: (page) => page.getByRole('button', { name: 'Ver perfil completo' }).waitFor(),
  },
  {
    name: 'deck without connection',
    at: '/vovovo',
    root: '#cd-panel-descobrir',
    userText: false,
    prepare: (page) => page.route('**/api/vovovo/deck?**', (route) => route.abort()),
    open: (page) => page.getByRole('button', { name: 'Tentar de novo' }).waitFor(),
  },
  {
    name: 'deck of a guest',
    as: null,
    at: '/vovovo',
    root: '#view-vovovo',
    userText: false,
    open: (page) => page.getByRole('button', { name: 'Entrar na Voralê' }).waitFor(),
  },
  {
    name: 'deck filters',
    at: '/vovovo',
    root: '#vovovo-filtros',
    userText: false,
    open: (page) => page.getByRole('button', { name: 'Filtrar perfis' }).click(),
  },
  { name: 'people nearby', at: '/vovovo', root: '#cd-panel-explorar', open: openTab('Perto') },
  { name: 'matches', at: '/vovovo?aba=matches', root: '#cd-panel-matches', open: (page) => page.getByText('Flecharam você').waitFor() },
  {
    name: 'no matches yet',
    as: 'silvia',
    at: '/vovovo?aba=matches',
    root: '#cd-panel-matches',
    userText: false,
    open: (page) => page.getByText('Ainda sem matches').waitFor(),
  },
  { name: 'somebody in detail', at: '/vovovo', root: '#cd-detail-modal', open: openDetail },
  { name: 'own dating profile', at: '/vovovo', root: '#cd-panel-perfil', userText: 'attributes', open: openProfile },
  { name: 'own dating profile of a guest', as: null, at: '/vovovo', root: '#cd-panel-perfil', userText: false, open: openProfile },
  {
    name: 'selfie',
    at: '/vovovo',
    root: '#vovovo-selfie-modal',
    userText: false,
    async open(page) {
      await openProfile(page);
      await page.getByRole('button', { name: 'Refazer selfie' }).click();
      await page.getByText('Posicione seu rosto no círculo').waitFor();
    },
  },
  {
    name: 'dating card of the settings',
    at: '/configuracoes',
    root: '#cfg-vovovo',
    userText: 'attributes',
  },
]);
