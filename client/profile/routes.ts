import type { Feature } from '../shell/feature';

export const profile: Feature = {
  views: [
    {
      name: 'perfil',
      title: 'Perfil',
      path: /^\/perfil$/,
      nav: '/perfil',
      open: async (route) => (await import('./screen')).showPerfilView(route),
    },
    {
      name: 'selo',
      title: 'Rove Divi Pro',
      path: /^\/(selo|verificado|selo-azul)$/,
      nav: '/selo',
      open: async (route) => (await import('./badge')).showSeloView(route),
    },
    {
      name: 'transpor',
      title: 'Transposição de Conteúdos',
      path: /^\/(transposicao|transpor)$/,
      nav: '/transposicao',
      open: async () => (await import('./crossposting')).carregarTranspor(),
    },
    {
      name: 'config',
      title: 'Configurações',
      path: /^\/config(uracoes)?$/,
      nav: '/configuracoes',
      open: async (route) => (await import('./settings')).showSettings(route),
    },
  ],
  taps: {
    '#btn-edit-profile': async () => (await import('./editor')).toggleEditor,
    '[data-follow]': async () => (await import('./follow')).toggleFollow,
    // Any element of any feature offers the badge over its own screen by this attribute.
    '[data-action="abrir-selo-rapido"]': async () => {
      const { abrirModalSeloRapido } = await import('./badge/quick');
      return ({ dataset }) => abrirModalSeloRapido(dataset.plano === 'mensal' ? 'mensal' : 'anual');
    },
  },
};
