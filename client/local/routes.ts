import type { Feature } from '../shell/feature';

export const local: Feature = {
  views: [
    {
      name: 'profissionais',
      title: 'Profissionais & Empresas',
      path: /^\/profissionais$/,
      nav: '/profissionais',
      open: async (route) => (await import('./professionals')).showProfissionaisView(route),
    },
    {
      name: 'eventos',
      title: 'Eventos',
      path: /^\/eventos$/,
      nav: '/eventos',
      open: async (route) => (await import('./events')).loadEventosView(route),
    },
    {
      name: 'checkin',
      title: 'Check-in do evento',
      path: /^\/checkin\/(?<token>[\w-]{6,64})$/,
      nav: '/eventos',
      open: async (route) => (await import('./checkin')).showCheckinView(route),
    },
    {
      name: 'ticket',
      title: 'Ingresso',
      path: /^\/ingresso\/(?<code>[\w-]{6,20})$/,
      nav: '/eventos',
      forAnybody: true,
      open: async (route) => (await import('./tickets/holder')).showTicketView(route),
    },
    {
      name: 'portaria',
      title: 'Portaria',
      path: /^\/portaria\/(?<id>\d+)$/,
      nav: '/eventos',
      mode: 'portaria-mode alone',
      forAnybody: true,
      open: async (route) => (await import('./tickets/door')).showPortariaView(route),
    },
    {
      name: 'organizador',
      title: 'Organizador',
      path: /^\/organizador\/(?<username>[\w.-]{2,32})$/,
      nav: '/eventos',
      open: async (route) => (await import('./organizer')).showOrganizadorView(route),
    },
  ],
};
