import { garantirScript } from '../shell/boot/modules';
import type { Feature } from '../shell/feature';

export const trazi: Feature = {
  views: [
    {
      name: 'trazi',
      title: 'Trazi',
      path: /^\/trazi$/,
      nav: '/trazi',
      mode: 'trazi-page alone',
      open: async (route) => (await import('./customer/home')).initTraziHome(route),
    },
    {
      name: 'corrida',
      title: 'Corrida',
      path: /^\/(trazi\/corrida|corrida$)/,
      nav: '/trazi',
      mode: 'trazi-page full alone',
      open: async (route) => (await import('./customer/request')).initTraziCorridaTela(route),
    },
    {
      name: 'pedido',
      title: 'Pedido',
      path: /^\/((trazi\/)?pedido$|pedido\/(?<order>[^/]+))/,
      nav: '/trazi',
      mode: 'trazi-page full alone',
      open: async (route) => (await import('./customer/orders/tracking')).initTraziPedidoTela(route),
    },
    {
      name: 'pedidos',
      title: 'Seus pedidos',
      path: /^\/(trazi\/)?pedidos$/,
      nav: '/trazi',
      mode: 'trazi-page alone',
      open: async (route) => (await import('./customer/orders/history')).carregarTraziPedidos(route),
    },
    {
      name: 'motorista',
      title: 'Motorista',
      path: /^\/(trazi\/)?motorista$/,
      nav: '/motorista',
      mode: 'trazi-panel wide alone',
      async open(route) {
        if (!(await garantirScript('trazi'))) throw new TypeError('The panels did not load.');
        await window.traziMotoristaInit?.(route);
      },
    },
    {
      name: 'parceiro',
      title: 'Parceiro',
      path: /^\/(trazi\/)?parceiro$/,
      nav: '/parceiro',
      mode: 'trazi-panel wide alone',
      async open(route) {
        if (!(await garantirScript('trazi'))) throw new TypeError('The panels did not load.');
        await window.traziParceiroInit?.(route);
      },
    },
  ],
};
