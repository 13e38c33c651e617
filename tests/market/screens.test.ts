import type { Page } from '@playwright/test';
import { testScreens } from '../support/screens';

const tap = (name: string | RegExp) => (page: Page) => page.getByRole('button', { name }).first().click();

testScreens([
  { name: 'seller overview', at: '/minha-loja', root: '#loja-aba .store' },
  { name: 'products', at: '/minha-loja?aba=produtos', root: '#loja-body', open: tap('Editar') },
  { name: 'orders', at: '/minha-loja?aba=pedidos', root: '#loja-body' },
  { name: 'store form', at: '/minha-loja?aba=loja', root: '#loja-body', userText: 'attributes' },
  { name: 'seller panel of a guest', as: null, at: '/minha-loja', root: '#loja-body', userText: false },

  { name: 'creators', at: '/vezoruvaveru', root: '#view-vezoruvaveru' },
  { name: 'opportunities', at: '/vezoruvaveru?aba=oportunidades', root: '#view-vezoruvaveru' },
  {
    name: 'creator desk',
    at: '/vezoruvaveru?aba=perfil',
    root: '#blg-painel-perfil',
    open: (page) => page.getByText('Seu perfil de criador').click(),
  },
  { name: 'creator profile', at: '/vezoruvaveru', root: '#blg-modal', open: tap('Ver perfil') },
  {
    name: 'hire form',
    at: '/vezoruvaveru',
    root: '#blg-modal',
    async open(page) {
      await tap('Ver perfil')(page);
      await tap(/^Produção \+ Rivir/)(page);
    },
  },
  { name: 'application form', at: '/vezoruvaveru?aba=oportunidades', root: '#blg-modal', open: tap('Quero este trabalho') },
  { name: 'opportunity form', at: '/vezoruvaveru?aba=oportunidades', root: '#blg-modal', open: tap('Publicar vaga'), userText: false },
]);
