import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../common/time';
import { newCode } from '../../core/codes';
import { db } from '../../core/db';
import { person } from '../../demo/people';
import { routeBetween } from '../../map/routes';
import { drivers } from '../drivers/schema';
import { registrations } from '../registrations/schema';
import { priceRide } from '../rides/quote';
import { rides } from '../rides/schema';

const CITY = 'salvador-ba';
const PELOURINHO = { text: 'Largo do Pelourinho · 12 · Pelourinho · Salvador', lat: -12.9711, lng: -38.5085 };
const RIO_VERMELHO = { text: 'Rua da Paciência · 90 · Rio Vermelho · Salvador', lat: -13.0104, lng: -38.4893 };

/**
 * What waits for the ride desk: two drivers of Salvador, one of whom has fallen silent on the way to a passenger, a ride that
 * nobody takes, and registrations to decide on. All of it is far from Recife, where people try the service out.
 */
export function fillDemo() {
  const register = (
    handle: string,
    papel: 'motorista' | 'entregador' | 'restaurante',
    more: Partial<typeof registrations.$inferInsert> = {},
  ) => {
    const { id, name, phone, city } = person(handle);
    const row = { account_sub: id, code: newCode(() => false), papel, nome: name, contato: phone, city, ...more };
    db.insert(registrations).values(row).run();
    return id;
  };
  const jorge = register('jorge', 'motorista', { status: 'ativo' });
  const bruno = register('bruno', 'motorista', { status: 'ativo' });
  const yumi = register('yumi', 'motorista', { observacoes: 'Posso começar às sete da manhã.' });
  register('emerson', 'entregador', { status: 'em_analise' });
  register('edite', 'restaurante', { observacoes: 'Tabuleiro de acarajé, das 16h às 22h.' });
  db.insert(drivers)
    .values([
      {
        account_sub: jorge,
        city: CITY,
        verified: true,
        vehicle: 'Fiat Doblò',
        color: 'Branca',
        plate: 'PKR5A17',
        lat: -12.9745,
        lng: -38.5021,
      },
      { account_sub: bruno, city: CITY, verified: true, vehicle: 'Renault Kwid', color: 'Azul', plate: 'RDE8B40' },
      { account_sub: yumi, city: 'sao-paulo-sp', vehicle: 'Honda Fit', color: 'Cinza', plate: 'FTJ3C62' },
    ])
    .run();

  const now = Date.now();
  const { km } = routeBetween(PELOURINHO, RIO_VERMELHO);
  const { duration_s, price_cents } = priceRide(km, 'carro');
  const trip = {
    vehicle: 'carro' as const,
    from: PELOURINHO.text,
    to: RIO_VERMELHO.text,
    origin_lat: PELOURINHO.lat,
    origin_lng: PELOURINHO.lng,
    destination_lat: RIO_VERMELHO.lat,
    destination_lng: RIO_VERMELHO.lng,
    city: CITY,
    price_cents,
    distance_km: km,
    duration_s,
  };
  const ask = (
    passenger: string,
    ride: Pick<typeof rides.$inferInsert, 'status' | 'pin' | 'created_at'> & Partial<typeof rides.$inferInsert>,
  ) =>
    db
      .insert(rides)
      .values({ ...trip, code: newCode(() => false), client_sub: person(passenger).id, searched_at: ride.created_at, ...ride })
      .run();
  // Newcomers of the last weeks: one has ridden once, and one came back.
  for (const [passenger, daysAgo] of [
    ['paloma', 20],
    ['valter', 12],
    ['valter', 3],
  ] as const) {
    const created_at = now - daysAgo * DAY_MS;
    const times = { created_at, accepted_at: created_at, ended_at: created_at + HOUR_MS };
    ask(passenger, { status: 'concluida', pin: '5204', driver_sub: jorge, ...times });
  }
  ask('dandara', { status: 'procurando', pin: '3079', created_at: now - 4 * MINUTE_MS });
  ask('naiara', {
    status: 'aceita',
    pin: '6152',
    driver_sub: bruno,
    created_at: now - 31 * MINUTE_MS,
    accepted_at: now - 30 * MINUTE_MS,
    lat: -12.9812,
    lng: -38.4971,
    seen_at: now - 24 * MINUTE_MS,
  });
}
