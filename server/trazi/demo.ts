import { HOUR_MS } from '../../common/time';
import { db } from '../core/db';
import { addPeople, type Person, person } from '../demo/people';
import { addFounder } from './drivers/demo';
import { drivers } from './drivers/schema';
import { fillOrders } from './orders/demo';
import { registrations } from './registrations/schema';
import { priceRide } from './rides/quote';
import { newCode } from './rides/rides';
import { rides } from './rides/schema';
import { fillStores } from './stores/demo';

// biome-ignore format: a person is easier to read as three or four full lines
const providers: Record<string, Person> = {
  motorista: { name: 'Jorge Cavalcanti', city: 'recife-pe', neighborhood: 'Madalena', born: '1979-02-11', gender: 'masculino', badge: 'azul', joined: 260,
    bio: 'Motorista há dezoito anos. Ar ligado, rádio baixo e conversa só se quiser.',
    face: { skin: 5, hair: ['crop', '#4a4038'], wears: ['shirt', '#cfe0e8', '#9fb9c6'], backdrop: ['horizon', '#9cc4d8', '#f4e3b8', '#6f9fb8'], with: { beard: '#6b6058' } } },
  motorista2: { name: 'Patrícia Melo', city: 'recife-pe', neighborhood: 'Boa Vista', born: '1990-07-23', gender: 'feminino', badge: 'azul', joined: 120,
    bio: 'De moto pelo Recife. Capacete limpo e chuva no retrovisor.',
    face: { skin: 6, hair: ['longSide', '#1d1512'], wears: ['tee', '#d9573f', '#b8432f'], backdrop: ['confetti', '#f2c879', '#d9573f', '#e79a5b'], mouth: 'laugh' } },
  entregador: { name: 'Wesley Santana', city: 'recife-pe', neighborhood: 'Santo Amaro', born: '2001-05-30', gender: 'masculino', badge: 'azul', joined: 90,
    bio: 'Entrego quente e sem derramar.',
    face: { skin: 7, hair: ['curlyTop', '#1a1210'], wears: ['hoodie', '#2f7f86', '#bfe3e0'], backdrop: ['leaves', '#d8ead2', '#8fbf9f', '#a9d0b4'], mouth: 'grin' } },
  entregador2: { name: 'Josiane Barros', city: 'recife-pe', neighborhood: 'Graças', born: '1995-12-02', gender: 'feminino', badge: 'azul', joined: 75,
    bio: 'Bicicleta de carga e perna boa.',
    face: { skin: 4, hair: ['topBun', '#3a2319', '#9c6a44'], wears: ['stripes', '#f2ebe0', '#5b8a3f'], backdrop: ['garden', '#b7d49a', '#8fb56f', '#9cc27c'] } },
};

const HERE = { lat: -8.0571, lng: -34.8829 };

/** Who drives and delivers, all released by the central, and what the first driver has driven lately. Nobody drives by themselves. */
export async function fillDemo() {
  await addPeople(providers);
  const people = ['zeca', ...Object.keys(providers)].map((handle) => person(handle));
  db.insert(registrations)
    .values(
      people.map(({ id, name, phone }, index) => ({
        account_sub: id,
        code: newCode(() => false),
        papel: index < 3 ? ('motorista' as const) : ('entregador' as const),
        status: 'ativo' as const,
        nome: name,
        contato: phone ?? '',
        city: 'recife-pe',
      })),
    )
    .run();
  const [zeca, jorge, patricia] = people.map(({ id }) => id) as [string, string, string];
  const here = { city: 'recife-pe', verified: true };
  db.insert(drivers)
    .values([
      { account_sub: zeca, ...here, vehicle: 'Toyota Etios', color: 'Prata', plate: 'PEX4E21' },
      {
        account_sub: jorge,
        ...here,
        vehicle: 'Chevrolet Onix',
        color: 'Branco',
        plate: 'PGW2C48',
        pix_key: 'motorista@vorale.example',
        ...HERE,
      },
      {
        account_sub: patricia,
        ...here,
        vehicle: 'Honda CG 160',
        color: 'Vermelha',
        plate: 'QYB7D03',
        category: 'moto',
        pix_key: '81900000042',
        lat: -8.0622,
        lng: -34.8905,
      },
    ])
    .run();
  addPastRides(jorge);
  addFounder(jorge, zeca);
  await fillStores();
  fillOrders();
}

// Passenger, hours ago, from, to, and how far apart in degrees.
const pastRides: [string, number, string, string, number, number][] = [
  ['marina', 20, 'Rua da Aurora, 325 · Boa Vista · Recife', 'Praça do Coreto · Graças · Recife', 0.018, -0.012],
  ['caio', 27, 'Avenida Norte, 1200 · Santo Amaro · Recife', 'Rua da Feira, 40 · Casa Amarela · Recife', 0.031, -0.024],
  ['bia', 50, 'Rua do Sol, 88 · Santo Antônio · Recife', 'Rua das Flores, 510 · Espinheiro · Recife', 0.022, -0.006],
  ['helena', 170, 'Rua da Glória, 19 · Boa Vista · Recife', 'Avenida Boa Viagem, 2400 · Boa Viagem · Recife', -0.05, -0.01],
  ['marina', 195, 'Rua da Aurora, 325 · Boa Vista · Recife', 'Rua do Farol, 77 · Torre · Recife', 0.008, -0.03],
  ['davi', 205, 'Rua do Farol, 77 · Torre · Recife', 'Rua do Farol, 410 · Torre · Recife', 0.004, 0.003],
  ['davi', 340, 'Rua da Estação, 9 · Várzea · Recife', 'Rua da Aurora, 700 · Boa Vista · Recife', 0.006, 0.04],
];

function addPastRides(driver_sub: string) {
  for (const [passenger, hoursAgo, from, to, north, east] of pastRides) {
    const destination = { lat: HERE.lat + north, lng: HERE.lng + east };
    const { km, duration_s, price_cents } = priceRide(HERE, destination, 'carro');
    const created_at = Date.now() - hoursAgo * HOUR_MS;
    const ended_at = created_at + 6 * 60_000 + duration_s * 1000;
    db.insert(rides)
      .values({
        code: newCode(() => false),
        client_sub: person(passenger).id,
        driver_sub,
        status: 'concluida',
        vehicle: 'carro',
        from,
        to,
        origin_lat: HERE.lat,
        origin_lng: HERE.lng,
        destination_lat: destination.lat,
        destination_lng: destination.lng,
        city: 'recife-pe',
        price_cents,
        distance_km: km,
        duration_s,
        pin: '4821',
        created_at,
        searched_at: created_at,
        accepted_at: created_at + 40_000,
        arrived_at: created_at + 5 * 60_000,
        started_at: created_at + 6 * 60_000,
        ended_at,
        rating: hoursAgo % 2 ? 4 : 5,
        client_paid_at: ended_at + 60_000,
        driver_received_at: hoursAgo > 24 ? ended_at + 120_000 : null,
      })
      .run();
  }
}
