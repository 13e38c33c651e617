import { DAY_MS, MINUTE_MS } from '../../../common/time';
import { drivers } from '../../../server/trazi/drivers/schema';
import { registrations } from '../../../server/trazi/registrations/schema';
import { rides } from '../../../server/trazi/rides/schema';
import { type Fill, insertRows } from '../town';

const from = { lat: -8.0571, lng: -34.8829 };
const to = { lat: -8.0391, lng: -34.8949 };
/** Rides that nobody takes, in the city with most drivers, and rides whose driver has fallen silent. */
const WAITING = 30;
const SILENT = 5;

/** Every tenth member drives, and has driven some ten rides. */
export const fillDesk: Fill = ({ people, me, pick }) => {
  const atTheWheel = people.filter((_, i) => i % 10 === 0);
  const passengers = people.slice(1);
  insertRows(drivers, atTheWheel.length, (i) => {
    const { id, city } = atTheWheel[i] ?? me;
    return { account_sub: id, city, verified: true, online: i % 3 === 0, ...from };
  });
  insertRows(registrations, atTheWheel.length, (i) => {
    const { id, name, city } = atTheWheel[i] ?? me;
    return { code: `M${i}`, account_sub: id, papel: 'motorista', status: 'ativo', nome: name, contato: '81 98888-7777', city };
  });
  const now = Date.now();
  const open = WAITING + SILENT;
  insertRows(rides, open + atTheWheel.length * 10, (i) => {
    const status = i < WAITING ? 'procurando' : i < open ? 'aceita' : 'concluida';
    const created_at = now - (i < open ? 10 * MINUTE_MS : (i % 90) * DAY_MS);
    return {
      code: `C${i}`,
      client_sub: (passengers[i < open ? i : Math.floor(i / 2) % passengers.length] ?? pick(passengers)).id,
      driver_sub: status === 'procurando' ? null : (atTheWheel[i % atTheWheel.length] ?? me).id,
      status,
      vehicle: 'carro',
      from: 'Rua da Aurora, 120',
      to: 'Rua das Flores, 9',
      ...{ origin_lat: from.lat, origin_lng: from.lng, destination_lat: to.lat, destination_lng: to.lng },
      ...{ city: me.city, price_cents: 1500, distance_km: 4, duration_s: 600, pin: '0000' },
      ...{ created_at, searched_at: created_at, accepted_at: created_at },
    };
  });
  return [
    { name: 'admin: ride desk', path: '/api/trazi/ops/despacho' },
    { name: 'admin: drivers', path: '/api/admin/trazi/motoristas' },
    { name: 'admin: registrations', path: '/api/trazi/partners' },
    { name: 'admin: operation', path: '/api/admin/trazi/operacao' },
  ];
};
