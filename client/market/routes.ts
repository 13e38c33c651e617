import type { Feature } from '../shell/feature';
import { soon } from '../shell/ui/soon';

export const market: Feature = {
  views: [
    {
      name: 'feira',
      title: 'Viviz od Evoz',
      path: /^\/feira$/,
      nav: '/feira',
      open: async (route) => (await import('./browse')).showFeiraView(route),
    },
    {
      name: 'anuncio',
      title: 'Anúncio',
      path: /^\/anuncio\/(?<id>\d+)/,
      nav: '/feira',
      open: async (route) => (await import('./listing')).showAnuncioView(route),
    },
    {
      name: 'loja',
      title: 'Loja',
      path: /^\/loja\/(?<sub>.+)/,
      section: 'view-loja-publica',
      nav: '/feira',
      open: async (route) => (await import('./storefront')).showLojaPublicaView(route),
    },
    soon(
      { name: 'minhaloja', title: 'Minha Loja', path: /^\/minha-loja$/, nav: '/feira', section: 'view-minha-loja' },
      'O painel de quem vende chega em breve.',
    ),
    soon(
      { name: 'vezoruvaveru', title: 'Vezoruvaveru', path: /^\/vezoruvaveru$/, nav: '/vezoruvaveru' },
      'Criadores e quem procura por eles se encontram aqui em breve.',
    ),
  ],
};
