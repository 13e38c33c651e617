import type { Page } from '@playwright/test';
import { testScreens } from '../support/screens';

const openProfile = async (page: Page) => {
  await page.getByRole('tab', { name: 'Meu Perfil' }).click();
  await page.getByRole('button', { name: 'Adicionar', exact: true }).first().waitFor();
};

testScreens([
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
    open: (page) => page.getByText('Meu cartão no Vovovo').click(),
  },
]);
