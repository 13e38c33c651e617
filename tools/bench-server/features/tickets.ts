import { DAY_MS } from '../../../common/time';
import { events } from '../../../server/local/schema';
import { doorReads, tickets } from '../../../server/local/tickets/schema';
import { type Fill, insertRows } from '../town';

const TICKETS = 200;
const MY_EVENT = 1_000_000;

/** One event of whoever makes the calls, with as many tickets and readings as each of the town's first events. */
export const fillTickets: Fill = ({ scale, me }) => {
  const count = 10 * scale;
  const starts_at = Date.now() - DAY_MS;
  const mine = { id: MY_EVENT, author_sub: me.id, title: 'Baile', kind: 'festa', city: me.city, place: 'Pátio', starts_at } as const;
  insertRows(events, 1, () => mine);
  const eventOf = (i: number) => i % count || MY_EVENT;
  insertRows(tickets, TICKETS * count, (i) => ({ id: i + 1, event_id: eventOf(i), buyer_name: 'Beto', tier: i % 3 ? 'VIP' : '' }));
  insertRows(doorReads, TICKETS * count, (i) => {
    return { event_id: eventOf(i), ticket_id: i + 1, scan_id: `${i}`, code: 'AB12CD34', result: 'ok', operator: 'Biu', read_at: starts_at };
  });
  return [
    { name: 'tickets: list', path: `/api/events/${MY_EVENT}/tickets` },
    { name: 'tickets: numbers', path: `/api/events/${MY_EVENT}/tickets/analytics` },
  ];
};
