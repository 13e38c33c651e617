import type { Feature } from '../shell/feature';

export const estudio: Feature = {
  views: [
    {
      name: 'estudio',
      title: 'Estúdio',
      path: /^\/estudio$/,
      nav: '/estudio',
      mode: 'full',
      open: async () => (await import('./view')).showStudio(),
    },
  ],
};
