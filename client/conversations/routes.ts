import { garantirScript } from '../shell/boot/modules';
import type { Feature } from '../shell/feature';
import { forMembers } from '../shell/session';
import { withBusyButton } from '../shell/ui/busy-button';

export const conversations: Feature = {
  views: [
    {
      name: 'grupos',
      title: 'Grupos',
      path: /^\/grupos$/,
      nav: '/grupos',
      mode: 'papo wide',
      open: async (route) => (await import('./rooms')).showGruposView(route),
    },
    {
      name: 'grupo',
      title: 'Grupo',
      path: /^\/grupos\/(?<id>\d+)/,
      nav: '/grupos',
      mode: 'papo wide alone',
      open: async (route) => (await import('./rooms')).showGrupoView(route),
    },
    {
      name: 'mensagens',
      title: 'Devu Vave',
      path: /^\/devu-vave$/,
      nav: '/devu-vave',
      mode: 'papo wide',
      open: async () => (await import('./messages')).showMensagensView(),
    },
    {
      name: 'conversa',
      title: 'Conversa',
      path: /^\/devu-vave\/(?<id>\d+)/,
      nav: '/devu-vave',
      mode: 'papo wide alone',
      open: async (route) => (await import('./messages')).showConversaView(route),
    },
  ],
  taps: {
    // Any button of any feature opens a conversation by this attribute.
    '[data-papo-sub]': async () => {
      const { pathname, search } = location; // the code may come late, too
      const { abrirPapoCom } = await import('./open');
      return (button) => withBusyButton(button as HTMLButtonElement, () => abrirPapoCom(button.dataset.papoSub, pathname + search));
    },
    '#btn-notifs': async () => (await import('./notices/bell')).openNotifPanel,
  },
  start() {
    // From the start, because a call's notification may be tapped while the page still loads.
    navigator.serviceWorker?.addEventListener('message', async ({ data }) => {
      if (data?.tipo?.includes('chamada')) await (await import('./calls/push')).handleCallMessage(data);
    });
    if (location.search.includes('chamada=')) forMembers(async () => (await import('./calls/push')).responderChamadaDaUrl());
  },
  deferred: [
    () => forMembers(async () => (await garantirScript('voz')) && window.Voz?.iniciar?.()),
    () => forMembers(async () => (await import('./resume-outbox')).resumeOutboxes()),
    () => forMembers(async () => (await import('./messages/monitor')).iniciarMonitorPapo()),
    () => forMembers(async () => (await import('./notices/bell')).initNotifPanel()),
  ],
};
