import { addRequestsBox } from '../feed';
import type { Feature } from '../shell/feature';
import { soon } from '../shell/ui/soon';

export const market: Feature = {
  views: [
    soon(
      { name: 'feira', title: 'Viviz od Evoz', path: /^\/feira$/, nav: '/feira' },
      'A feira de usados da sua cidade abre em breve.',
      (section) => addRequestsBox(section, 'feira-pedidos'),
    ),
    soon({ name: 'anuncio', title: 'Anúncio', path: /^\/anuncio\/(\d+)/, nav: '/feira' }, 'Os anúncios da feira chegam em breve.'),
    soon(
      { name: 'loja', title: 'Loja', path: /^\/loja\/(.+)/, nav: '/feira', section: 'view-loja-publica' },
      'As lojas de quem vende chegam em breve.',
    ),
    soon(
      { name: 'minhaloja', title: 'Minha Loja', path: /^\/minha-loja$/, nav: '/feira', section: 'view-minha-loja' },
      'O painel de quem vende chega em breve.',
    ),
    soon(
      { name: 'vezoruvaveru', title: 'Vezoruvaveru', path: /^\/vezoruvaveru$/, nav: '/vezoruvaveru' },
      'Criadores e quem procura por eles se encontram aqui em breve.',
    ),
  ],
};
