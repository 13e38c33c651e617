import type { Feature } from '../shell/feature';

export const flash: Feature = {
  taps: {
    '#btn-gravar-flash-top': async () => (await import('./recorder')).startRecorder,
  },
  views: [
    {
      name: 'flash',
      title: 'Rivir',
      path: /^\/(flash|reels)$/,
      nav: '/flash',
      mode: 'flash-aberto wide alone',
      open: async (route) => (await import('./reels')).showFlashView(route),
    },
    {
      name: 'duelo',
      title: 'Zidar',
      path: /^\/(duelos?|debates)$/,
      nav: '/duelo',
      mode: 'flash-aberto wide alone',
      open: async (route) => (await import('./reels')).showDueloView(route),
    },
    {
      name: 'debate',
      title: 'Rivir Debate',
      path: /^\/(debate|flash-debate)$/,
      nav: '/flash',
      mode: 'flash-aberto wide alone',
      open: async (route) => (await import('./debates')).showDebateView(route),
    },
  ],
};
