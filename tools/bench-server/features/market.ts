import { DAY_MS } from '../../../common/time';
import { boosts, listings } from '../../../server/market/schema';
import { type Fill, insertRows } from '../town';

export const fill: Fill = ({ scale, people, me, emptyCity, pick }) => {
  const ends_at = Date.now() + DAY_MS;
  insertRows(listings, 300 * scale, (i) => {
    const { id, city } = pick(people);
    const thing = { title: 'Bicicleta aro 26', body: 'Pouco uso.', category: 'Esportes e Lazer', condition: 'Usado' } as const;
    return { seller_sub: id, city, ...thing, price_cents: 72_000, status: i % 4 ? 'ativo' : 'vendido', ends_at };
  });
  insertRows(boosts, 10 * scale, (i) => ({
    owner_sub: pick(people).id,
    kind: 'market',
    ref_id: String(i + 1),
    title: 'Bicicleta aro 26',
    target_views: 5000,
    ends_at,
  }));
  return [
    { name: 'market: listings', path: `/api/market?city=${me.city}` },
    { name: 'market: city without listings', path: `/api/market?city=${emptyCity}` },
    { name: 'market: boosts', path: '/api/boosts/active' },
  ];
};
