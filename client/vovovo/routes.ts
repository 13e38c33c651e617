import type { Feature } from '../shell/feature';
import { soon } from '../shell/ui/soon';

export const vovovo: Feature = {
  views: [soon({ name: 'vovovo', title: 'Vovovo', path: /^\/vovovo$/, nav: '/vovovo' }, 'Gente para conhecer na sua cidade: em breve.')],
};
