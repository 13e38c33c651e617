import { garantirScript } from '../shell/boot/modules';
import type { Feature } from '../shell/feature';

export const radio: Feature = {
  views: [
    {
      name: 'radio',
      title: 'Dirar Ovovuz',
      path: /^\/radio$/,
      nav: '/radio',
      mode: 'wide',
      async open({ signal }) {
        if (!(await garantirScript('radio'))) throw new TypeError('The radio did not load.');
        await window.Radio?.abrir(signal);
      },
    },
  ],
  taps: {
    // The ideas for a voice note.
    '[data-recado]': async () => (await import('./notes/ideas')).chooseIdea,
  },
};
