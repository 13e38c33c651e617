import type { Page } from '@playwright/test';
import type { CheckinDoEvento } from '../../client/local/checkin/records';
import type { Evento } from '../../client/local/records';
import { testScreens } from '../support/screens';

const tap = (name: string | RegExp) => (page: Page) => page.getByRole('button', { name }).first().click();

/** The demo's hostile texts stand in the names of cities, too, so that no request lies in anybody's area. */
const showAllRequests = (page: Page) => page.getByRole('button', { name: 'Tudo' }).click();

/** Opens the page behind the code at the door of the photographer's exhibition. */
async function openCheckin(page: Page) {
  const { events }: { events: Evento[] } = await (await page.request.get('/api/events?limit=50')).json();
  const own = events.find(({ isMine }) => isMine);
  const { url }: CheckinDoEvento = await (await page.request.get(`/api/events/${own?.id}/checkin`)).json();
  await page.goto(new URL(url).pathname);
}

testScreens([
  { name: 'professionals', as: 'caio', at: '/profissionais', root: '#view-profissionais' },
  { name: 'professionals with their map', as: null, at: '/profissionais', open: tap('Mapa'), root: '#view-profissionais' },
  { name: 'professional', as: null, at: '/profissionais?id=9', root: '#pro-modal-detalhes' },
  {
    name: 'own ad',
    at: '/profissionais',
    root: '#pro-modal-cadastrar',
    open: tap('Divulgar meu trabalho ou empresa'),
    userText: 'attributes',
  },
  { name: 'filters of the professionals', at: '/profissionais', root: '#pro-modal-filtros', open: tap('Filtros'), userText: false },
  { name: 'request for a service', at: '/profissionais', root: '#pro-modal-solicitar', open: tap('Solicitar serviço'), userText: false },
  { name: 'own requests with proposals', at: '/profissionais?aba=pedidos', root: '#pshop-meus-pedidos' },
  { name: 'requests board', at: '/profissionais?aba=mural', root: '#pshop-mural', open: showAllRequests },
  {
    name: 'proposal',
    at: '/profissionais?aba=mural',
    root: '#pro-modal-proposta',
    async open(page) {
      await showAllRequests(page);
      await tap('Enviar proposta')(page);
    },
  },
  { name: 'events', at: '/eventos', root: '#view-eventos' },
  {
    name: 'past events with their map',
    as: null,
    at: '/eventos',
    root: '#view-eventos',
    open: async (page) => {
      await page.getByRole('tab', { name: 'Já aconteceram' }).click();
      await tap('Mapa')(page);
    },
  },
  {
    name: 'new event',
    at: '/eventos',
    root: '#evento-form-card',
    userText: false,
    open: async (page) => {
      await tap('Divulgar evento')(page);
      await page.getByRole('switch', { name: /Habilitar ingressos/ }).click();
    },
  },
  { name: 'check-in', open: openCheckin, root: '#view-checkin' },
  { name: 'check-in, for its organiser', at: '/eventos', open: tap('Check-in (QR)'), root: 'dialog:has(.checkin-sheet)' },
  { name: 'organiser', as: null, at: '/organizador/marina', root: '#view-organizador' },
]);
