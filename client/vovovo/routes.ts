import { garantirScript } from '../shell/boot/modules';
import type { Feature } from '../shell/feature';

export const vovovo: Feature = {
  views: [
    {
      name: 'vovovo',
      title: 'Vovovo',
      path: /^\/vovovo$/,
      nav: '/vovovo',
      async open({ query, returning }) {
        if (!(await garantirScript('vovovo'))) throw new TypeError('The dating section did not load.');
        await window.abrirVovovoApp?.(query.get('aba') ?? undefined, returning);
      },
    },
  ],
};
