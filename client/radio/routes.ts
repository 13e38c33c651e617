import type { Feature } from '../shell/feature';
import { soon } from '../shell/ui/soon';

export const radio: Feature = {
  views: [
    soon({ name: 'radio', title: 'Dirar Ovovuz', path: /^\/radio$/, nav: '/radio' }, 'Os canais de rádio da cidade entram no ar em breve.'),
  ],
};
