import { DAY_MS } from '../../../common/time';
import { eventCheckins, events, professionals } from '../../../server/local/schema';
import { type Fill, insertRows } from '../town';
import { fillTickets } from './tickets';

export const fill: Fill = (town) => {
  const { scale, people, me, random, pick } = town;
  const count = 200 * scale;
  // Over two months, with today in the middle.
  const startOf = (i: number) => Math.round(Date.now() + 60 * DAY_MS * (i / count - 0.5));
  insertRows(events, count, (i) => {
    const { id, city } = pick(people);
    return { author_sub: id, city, title: 'Ciranda na beira-mar', kind: 'cultura', place: 'Praia do Pina', starts_at: startOf(i) };
  });
  insertRows(eventCheckins, 2 * count, () => {
    const past = Math.floor((random() * count) / 2);
    return { event_id: past + 1, account_sub: pick(people).id, created_at: startOf(past) };
  });
  insertRows(professionals, 50 * scale, () => {
    const { id, name, city } = pick(people);
    return { sub: id, name, city, title: 'Eletricista', category: 'obras', servicesTags: ['tomadas', 'chuveiro'] };
  });
  return [
    { name: 'local: events', path: '/api/events' },
    { name: 'local: past events of a city', path: `/api/events?scope=passados&limit=5&city=${me.city}` },
    { name: 'local: check-ins today', path: `/api/events/checkins/hoje?city=${me.city}` },
    { name: 'local: professionals', path: '/api/profissionais' },
    { name: 'local: professionals in Discover', path: `/api/pros?city=${me.city}` },
    ...fillTickets(town),
  ];
};
