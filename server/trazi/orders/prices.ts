import type { TraziQuote, VeiculoEntrega } from '../../../client/trazi/records';
import { fareOf } from '../../../common/fares';
import type { Point } from '../../../common/geo';
import { cityOf } from '../../accounts/cities';
import { Refusal } from '../../core/errors';
import { locateAddress } from '../../map/addresses';
import { routeBetween } from '../../map/routes';
import { getFare } from '../rides/fares';
import { secondsFor } from '../rides/quote';
import type { PartnerStore } from '../stores/schema';
import { storeOr404 } from './stores';

export const deliveryVehicles: VeiculoEntrega[] = ['moto', 'carro'];

/** The least that an order's items cost, at every store. */
export const MIN_ORDER_CENTS = 1000;

/** What a delivery costs: a courier gets all of it. One who comes from far away gets more. */
export const deliveryFare = (vehicle: VeiculoEntrega, km: number, pickupKm = 0) =>
  fareOf(getFare(vehicle), { km, minutes: 0, pickupKm }).total_cents;

/** What the customer pays of it. A store's own fee is the least that it charges; one without a fee pays the courier itself. */
const customersPart = ({ frete_cents }: PartnerStore, fare: number) => frete_cents && Math.max(frete_cents, fare);

export const customerFee = (store: PartnerStore, vehicle: VeiculoEntrega, km: number) => customersPart(store, deliveryFare(vehicle, km));

/** What customers pay each of these stores for the shortest way; 0 where the store pays. The fares are read once for all. */
export function leastFees(stores: PartnerStore[]) {
  const fare = deliveryFare(deliveryVehicles.find((vehicle) => getFare(vehicle).entrega_ativa) ?? 'moto', 0);
  return stores.map((store) => customersPart(store, fare));
}

/** How long a courier needs for a way through the town. */
export const minutesFor = (km: number, vehicle: VeiculoEntrega) => Math.ceil(secondsFor(km, vehicle) / 60);

/** Where a typed address lies, and how far from the store along the streets. */
export function placeAddress(store: PartnerStore, endereco: string): Point & { km: number } {
  if (endereco.length < 6) throw new Refusal(400, 'Informe o endereço completo da entrega.');
  const found = locateAddress(endereco, store.city, store);
  if (!found) {
    throw new Refusal(400, `Não achamos esse endereço em ${cityOf(store.city)?.name}. Confira o nome da rua e o número.`);
  }
  const { lat, lng } = found;
  return { lat, lng, km: routeBetween(store, found).km };
}

/** What a delivery from a store to a typed address costs and takes, by vehicle. */
export function quoteDelivery(storeId: number, endereco: string): TraziQuote {
  const store = storeOr404(undefined, storeId);
  const { km } = placeAddress(store, endereco.trim());
  const opcoes = deliveryVehicles
    .filter((vehicle) => getFare(vehicle).entrega_ativa)
    .map((id) => {
      const cents = customerFee(store, id, km);
      return { id, preco: cents / 100, etaMin: store.eta_min + minutesFor(km, id), freteGratis: !cents };
    });
  return { opcoes, km, freteGratis: !store.frete_cents };
}
