import { DAY_MS } from '../../../common/time';
import type { Account } from '../../../server/accounts/schema';
import { adRow } from '../../../server/local/professionals/ad-row';
import { proposals, serviceRequests } from '../../../server/local/requests/schema';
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
  const trades = [
    ['Eletricista', 'obras'],
    ['Diarista', 'domestico'],
    ['Contador', 'juridico'],
    ['Psicóloga', 'saude'],
    ['Oficina', 'empresas'],
  ] as const;
  insertRows(professionals, people.length, (i) => {
    const { id, name, city } = people[i] as Account;
    const [title, category] = trades[i % trades.length] ?? trades[0];
    return adRow({ sub: id, name, city, title, category, servicesTags: ['orçamento grátis'] });
  });
  insertRows(serviceRequests, count, (i) => {
    const { id, city } = i < 10 ? me : pick(people);
    const [, category] = pick(trades);
    return { author_sub: id, city, cityName: city, category, description: 'Trocar o chuveiro do banheiro', urgency: 'semana' };
  });
  insertRows(proposals, count, (i) => ({ request_id: i + 1, pro_sub: pick(people).id, message: 'Faço amanhã' }));
  return [
    { name: 'local: events', path: '/api/events' },
    { name: 'local: past events of a city', path: `/api/events?scope=passados&limit=5&city=${me.city}` },
    { name: 'local: check-ins today', path: `/api/events/checkins/hoje?city=${me.city}` },
    { name: 'local: professionals', path: '/api/profissionais' },
    { name: 'local: a category in a city', path: `/api/profissionais?cat=saude&cidade=${me.city}&ordem=avaliacoes` },
    { name: 'local: electricians', path: '/api/profissionais?q=eletricista&nota=4' },
    { name: 'local: own requests', path: '/api/servicos/solicitacoes' },
    { name: 'local: requests board', path: '/api/servicos/pedidos' },
    { name: 'local: requests nearby', path: `/api/servicos/pedidos?cat=obras&cidade=${me.city}` },
    { name: 'local: professionals in Discover', path: `/api/pros?city=${me.city}` },
    ...fillTickets(town),
  ];
};
