import { and, asc, count, eq, lte, max, sql } from 'drizzle-orm';
import type { CorridaDespacho, Despacho, MotoristaDespacho } from '../../../client/admin/desk/records';
import { distanceKm } from '../../../common/geo';
import { VEHICLE_NAMES } from '../../../common/vehicles';
import { getAccount } from '../../accounts/accounts';
import { notBlocked } from '../../accounts/blocks';
import { type Account, accounts } from '../../accounts/schema';
import { db } from '../../core/db';
import { Refusal } from '../../core/errors';
import { settings } from '../../core/settings';
import { drivers } from '../drivers/schema';
import { registrations } from '../registrations/schema';
import { DRIVING } from '../rides/moves';
import { freeDriversFor, offerToNext } from '../rides/offers';
import { findRide, takeRide, tell } from '../rides/rides';
import { isFree, type Ride, rideOffers, rides } from '../rides/schema';
import { trustOf } from '../rides/trust';

const MAX_RIDES = 30;
const MAX_DRIVERS = 30;

const isSearching = and(sql`${rides.status} in ('agendada', 'procurando')`, eq(rides.status, 'procurando'));

/**
 * Whom the desk can call for a ride: verified and released drivers of its city with nobody on board, online or not. Their
 * registration is found by an index of some rows, which SQLite uses only where the query repeats its condition.
 */
const callableFor = ({ id, city }: Ride, passenger: string, only?: string) =>
  db
    .select({
      ...{ sub: drivers.account_sub, nome: accounts.name, veiculo: drivers.vehicle, placa: drivers.plate, online: drivers.online },
      ...{ lat: drivers.lat, lng: drivers.lng, category: drivers.category, offeredAt: rideOffers.offered_at },
      ...{ contato: registrations.contato, phone: accounts.phone },
    })
    .from(drivers)
    .innerJoin(accounts, eq(accounts.id, drivers.account_sub))
    .innerJoin(
      registrations,
      and(eq(registrations.account_sub, drivers.account_sub), sql`${registrations.papel} = 'motorista'`, eq(registrations.status, 'ativo')),
    )
    .leftJoin(rideOffers, and(eq(rideOffers.ride_id, id), eq(rideOffers.driver_sub, drivers.account_sub)))
    .where(
      and(
        eq(drivers.city, city),
        drivers.verified,
        only === undefined ? undefined : eq(drivers.account_sub, only),
        sql`${drivers.account_sub} <> ${passenger}`,
        notBlocked(passenger, drivers.account_sub),
        isFree(drivers.account_sub),
      ),
    )
    .all();

/** The ones who can take it first, then who is online, then the nearest. */
function driversFor(ride: Ride, passenger: string): MotoristaDespacho[] {
  const origin = { lat: ride.origin_lat, lng: ride.origin_lng };
  const list = callableFor(ride, passenger).map(({ lat, lng, category, offeredAt, contato, phone, ...driver }) => ({
    ...driver,
    km: lat === null || lng === null ? null : distanceKm(origin, { lat, lng }),
    compativel: !category || category === ride.vehicle,
    categoria: category ?? '',
    jaAvisado: offeredAt !== null,
    ultimaOfertaEm: offeredAt,
    contato: contato || phone,
  }));
  const far = Number.POSITIVE_INFINITY;
  return list
    .sort((a, b) => +b.compativel - +a.compativel || +b.online - +a.online || ((a.km ?? far) < (b.km ?? far) ? -1 : 1))
    .slice(0, MAX_DRIVERS);
}

function waitingRide(ride: Ride, passenger: Account): CorridaDespacho {
  const now = Date.now();
  const { asked, round } = db
    .select({ asked: count(), round: max(rideOffers.round) })
    .from(rideOffers)
    .where(eq(rideOffers.ride_id, ride.id))
    .get() ?? { asked: 0, round: 0 };
  return {
    code: ride.code,
    esperandoSeg: (now - (ride.searched_at ?? ride.created_at)) / 1000,
    esgotado: asked > 0 && freeDriversFor(ride, passenger).every(({ sub, round }) => round !== null || trustOf(sub, 'motorista').bloqueado),
    de: ride.from,
    para: ride.to,
    veiculo: VEHICLE_NAMES[ride.vehicle],
    preco: ride.price_cents / 100,
    km: ride.distance_km,
    passageiro: { nome: passenger.name, contato: passenger.phone },
    rodada: round ?? 0,
    avisados: asked,
    prazoSeg: ride.offered_to && ride.offer_expires_at ? Math.max(0, ride.offer_expires_at - now) / 1000 : null,
    motoristas: driversFor(ride, passenger.id),
  };
}

/** Rides that nobody has accepted for a while; whoever has waited longest comes first. */
export function dispatchNow(): Despacho {
  const waiting = db
    .select({ ride: rides, passenger: accounts })
    .from(rides)
    .innerJoin(accounts, eq(accounts.id, rides.client_sub))
    .where(and(isSearching, lte(rides.searched_at, Date.now() - settings.dispatchAfterMs)))
    .orderBy(asc(rides.searched_at))
    .limit(MAX_RIDES)
    .all();
  const searching = db.select({ n: count() }).from(rides).where(isSearching).get()?.n ?? 0;
  return { totalProcurando: searching, corridas: waiting.map(({ ride, passenger }) => waitingRide(ride, passenger)) };
}

function requireRide(code: string) {
  const ride = findRide(code);
  if (!ride) throw new Refusal(404, 'Esta corrida não existe mais. Atualize a lista.');
  return ride;
}

/** Gives a ride to a driver who said yes on the phone. Pressed twice, it changes nothing more. */
export function assignRide(code: string, sub: string) {
  const ride = requireRide(code);
  if (ride.driver_sub === sub && DRIVING.includes(ride.status)) return;
  const passenger = getAccount(ride.client_sub ?? '');
  const driver = getAccount(sub);
  const self = db.select().from(drivers).where(eq(drivers.account_sub, sub)).get();
  if (!passenger || !driver || !self || !callableFor(ride, passenger.id, sub).length) {
    const isWaiting = ride.status === 'procurando';
    throw new Refusal(
      409,
      isWaiting ? 'Este motorista não pode receber a corrida agora. Atualize a lista.' : 'Esta corrida já não espera motorista.',
    );
  }
  const taken = takeRide(ride, driver, self);
  tell('motorista', taken, passenger, `A central passou esta corrida para você: ${ride.from} → ${ride.to}`);
}

/** Asks the next driver at once who was not asked yet. Gives how many were. */
export function offerAgain(code: string) {
  const ride = requireRide(code);
  if (ride.status !== 'procurando') throw new Refusal(409, 'Esta corrida já não espera motorista.');
  return offerToNext(ride, { onlyNew: true });
}
