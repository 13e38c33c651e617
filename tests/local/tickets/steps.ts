import type { Door, IngressoEmitido, TicketAnalytics, TicketList } from '../../../client/local/tickets/records';
import { HOUR_MS } from '../../../common/time';
import { type Account, expect } from '../../support/fixtures';

/** An event with tickets, run by the calls that its organiser's pages make. */
export async function organise({ context }: Account, settings: object = {}) {
  async function call<Reply>(path: string, data?: object): Promise<Reply> {
    const reply = await (data ? context.request.post(path, { data }) : context.request.get(path));
    expect(reply.ok(), `${path}: ${await reply.text()}`).toBe(true);
    return reply.json();
  }
  const event = {
    title: 'Baile no Pátio',
    place: 'Pátio de São Pedro',
    city: 'recife-pe',
    startsAt: Date.now() + HOUR_MS,
    ticketEnabled: true,
  };
  const { id } = await call<{ id: number }>('/api/events', { ...event, ...settings });
  const path = `/api/events/${id}`;
  const { url, door_token } = await call<Door>(`${path}/door`);
  return {
    id,
    path,
    call,
    /** The address and the key of the door's page. */
    door: url,
    doorKey: door_token,
    /** Issues tickets and gives their codes. */
    issue: async (order: object = {}) => (await call<{ codes: string[] }>(`${path}/tickets`, order)).codes as [string, ...string[]],
    /** All of them: the list comes in pages. */
    async tickets(cursor = ''): Promise<IngressoEmitido[]> {
      const { tickets, nextCursor } = await call<TicketList>(`${path}/tickets?cursor=${cursor}`);
      return nextCursor ? [...tickets, ...(await this.tickets(nextCursor))] : tickets;
    },
    numbers: async () => (await call<{ analytics: TicketAnalytics }>(`${path}/tickets/analytics`)).analytics,
  };
}
