import { DAY_MS } from '../../../common/time';
import { deliveries } from '../../../server/trazi/orders/schema';
import { registrations } from '../../../server/trazi/registrations/schema';
import { partnerProducts, partnerStores } from '../../../server/trazi/stores/schema';
import { type Fill, insertRows } from '../town';

const place = { lat: -8.0571, lng: -34.8829 };

/** A courier who has brought every tenth order, in the large town for a year: what their panel takes must not grow with it. */
const COURIER = 5;

/** The caller has the first store. */
export const fillOrders: Fill = ({ scale, people, me, pick }) => {
  const courier = people[COURIER] ?? me;
  insertRows(registrations, people.length / 5, (i) => {
    const { id, name, city } = people[5 * i] ?? me;
    const papel = i % 2 ? 'entregador' : 'restaurante';
    return { code: `R${i}`, account_sub: id, papel, status: 'ativo', nome: name, contato: '', city };
  });
  insertRows(partnerStores, people.length / 10, (i) => {
    const { id, city } = people[i ? 10 * i + 5 : 0] ?? me;
    return { owner_sub: id, slug: `loja-${i}`, nome: `Loja ${i}`, categoria: 'Pizza', city, ...place };
  });
  insertRows(partnerProducts, people.length / 2, (i) => ({ store_id: 1 + Math.floor(i / 5), nome: `Pizza ${i}`, preco_cents: 4000 }));
  insertRows(deliveries, 500 * scale, (i) => {
    const isMine = i < 20;
    return {
      code: `P${i}`,
      store_id: isMine ? 1 : 2 + (i % Math.max(1, people.length / 10 - 1)),
      city: pick(people).city,
      client_sub: (i < 30 ? me : pick(people)).id,
      status: i % 10 ? 'confirmado' : 'aceito',
      ...(i % 10 === 1 && { courier_sub: courier.id, courier_cents: 600, rating: 5, delivered_at: Date.now() - (i % 365) * DAY_MS }),
      nome: 'Ana',
      endereco: 'Rua da Aurora, 325',
      ...place,
      lines: [{ id: 1, nome: 'Pizza', qtd: 1, preco_cents: 4000 }],
      payment: 'pix',
      items_cents: 4000,
      delivery_cents: 600,
      vehicle: 'moto',
      distance_km: 2,
    };
  });
  return [
    { name: 'orders: stores', path: '/api/trazi/stores' },
    { name: 'orders: menu', path: '/api/trazi/stores/1/menu' },
    { name: 'orders: delivery quote', path: '/api/trazi/quote?store=1&endereco=Rua%20da%20Aurora,%20325' },
    { name: 'orders: own orders', path: '/api/trazi/orders?mine=1' },
    { name: 'orders: one order', path: '/api/trazi/orders/P1/track' },
    { name: "orders: store's board", path: '/api/trazi/partner/panel' },
    { name: "orders: courier's panel", path: '/api/trazi/courier/panel', by: COURIER },
  ];
};
