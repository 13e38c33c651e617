import type { Feature } from '../shell/feature';
import { soon } from '../shell/ui/soon';

export const profile: Feature = {
  views: [
    soon({ name: 'perfil', title: 'Perfil', path: /^\/perfil$/, nav: '/perfil' }, 'Os perfis chegam em breve.'),
    soon(
      { name: 'selo', title: 'Rove Divi Pro', path: /^\/(selo|verificado|selo-azul)$/, nav: '/selo' },
      'O selo de verificação chega em breve.',
    ),
    soon(
      { name: 'transpor', title: 'Transposição de Conteúdos', path: /^\/(transposicao|transpor)$/, nav: '/transposicao' },
      'Publicar em outras redes daqui mesmo: em breve.',
    ),
    {
      name: 'config',
      title: 'Configurações',
      path: /^\/config(uracoes)?$/,
      nav: '/configuracoes',
      open: async () => (await import('./settings')).showSettings(),
    },
  ],
};
