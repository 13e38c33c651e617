import { garantirScript } from '../shell/boot/modules';
import type { Feature } from '../shell/feature';

export const market: Feature = {
  taps: {
    '[data-flash-anuncio]': async () => (await import('./slideshow')).generateClip,
  },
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
    {
      name: 'minhaloja',
      title: 'Minha Loja',
      path: /^\/minha-loja$/,
      section: 'view-minha-loja',
      nav: '/feira',
      open: async (route) => (await import('./seller')).openPanel(route),
    },
    {
      name: 'vezoruvaveru',
      title: 'Vezoruvaveru',
      path: /^\/vezoruvaveru$/,
      nav: '/vezoruvaveru',
      async open() {
        if (!(await garantirScript('vezoruvaveru'))) throw new TypeError('The script of the creators did not load.');
        await window.vezoruvaveruInit?.();
      },
    },
  ],
};
