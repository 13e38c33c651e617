import type { Page } from '@playwright/test';
import type { Evento } from '../../../client/local/records';
import type { DoorWorker, IngressoEmitido } from '../../../client/local/tickets/records';
import { type Screen, testScreens } from '../../support/screens';

const read = async <Reply>(page: Page, path: string): Promise<Reply> => (await page.request.get(path)).json();

/** The photographer's exhibition, the one event of the demo town with tickets. */
async function findExhibition(page: Page) {
  const { events } = await read<{ events: Evento[] }>(page, '/api/events?limit=50');
  return events.find(({ isMine, ticket_enabled }) => isMine && ticket_enabled) as Evento;
}

const ticketScreen = (name: string, status: string): Screen => ({
  name: `ticket, ${name}`,
  async open(page) {
    const { id } = await findExhibition(page);
    const { tickets } = await read<{ tickets: IngressoEmitido[] }>(page, `/api/events/${id}/tickets`);
    await page.goto(`/ingresso/${tickets.find((ticket) => ticket.status === status)?.code}`);
  },
  root: '#view-ticket',
});

const panelScreen = (tab: string): Screen => ({
  name: `tickets, ${tab}`,
  at: '/eventos',
  async open(page) {
    await page.getByRole('button', { name: 'Ingressos' }).click();
    await page.getByRole('tab', { name: tab }).click();
  },
  root: '.ticket-panel',
});

async function openDoor(page: Page) {
  const { id } = await findExhibition(page);
  const { staff } = await read<{ staff: DoorWorker[] }>(page, `/api/events/${id}/door/staff`);
  await page.goto(new URL(staff[0]?.url ?? '').pathname + new URL(staff[0]?.url ?? '').search);
}

testScreens([
  ticketScreen('valid', 'issued'),
  ticketScreen('used', 'used'),
  ...['Emitir', 'Lista', 'Números', 'Lotes', 'Equipe', 'Portaria', 'Ajustes'].map(panelScreen),
  { name: 'door', open: openDoor, root: '#portaria-conteudo' },
  {
    name: 'door, result',
    /** It would be gone before everything is checked. */
    prepare: (page) =>
      page.addInitScript(() => {
        const start = window.setTimeout;
        window.setTimeout = ((run: TimerHandler, ms?: number) => (ms === 2500 ? 0 : start(run, ms))) as typeof setTimeout;
      }),
    async open(page) {
      const { id } = await findExhibition(page);
      const { tickets } = await read<{ tickets: IngressoEmitido[] }>(page, `/api/events/${id}/tickets`);
      await openDoor(page);
      await page.getByRole('textbox', { name: 'Código do ingresso' }).fill(tickets.find(({ status }) => status === 'used')?.code ?? '');
      await page.keyboard.press('Enter');
    },
    root: '.result.full',
  },
]);
