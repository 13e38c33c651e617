import type { Feature } from '../shell/feature';
import { soon } from '../shell/ui/soon';

export const flash: Feature = {
  taps: {
    '#btn-gravar-flash-top': async () => (await import('./recorder')).startRecorder,
  },
  views: [
    soon(
      { name: 'flash', title: 'Rivir', path: /^\/(flash|reels)$/, nav: '/flash', mode: 'flash-aberto' },
      'Os vídeos curtos chegam em breve.',
    ),
    soon(
      { name: 'duelo', title: 'Duelo', path: /^\/(duelos?|debates)$/, nav: '/flash', mode: 'flash-aberto' },
      'Os duelos de vídeos chegam em breve.',
    ),
    {
      name: 'debate',
      title: 'Rivir Debate',
      path: /^\/(debate|flash-debate)$/,
      nav: '/flash',
      mode: 'flash-aberto',
      open: async (route) => (await import('./debates')).showDebateView(route),
    },
  ],
};
