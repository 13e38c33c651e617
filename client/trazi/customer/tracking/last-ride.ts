import { DAY_MS, HOUR_MS } from '../../../../common/time';
import { accountKey } from '../../../shell/device/draft';
import { deviceStorage } from '../../../shell/device/storage';
import { serverNow } from '../../../shell/net/clock';
import { get } from '../../../shell/request';
import { state } from '../../../shell/state';
import type { TraziRide, TraziRideItem } from '../../records';
import { isFinal } from './status';

/** The ride that a reload comes back to. */
interface TraziUltimaCorrida {
  code: string;
  /** When it was last seen. */
  em: number;
  /** Until when a booked one is waited for. */
  ate?: number;
}

const LIFETIME_MS = 2 * HOUR_MS;
const storageKey = () => accountKey('trazi-ultima-corrida');

export function rememberRide({ code, scheduledAt }: Pick<TraziRide, 'code' | 'scheduledAt'>) {
  const record: TraziUltimaCorrida = { code, em: serverNow(), ...(scheduledAt && { ate: scheduledAt + LIFETIME_MS }) };
  deviceStorage.setJson(storageKey(), record);
}

export const forgetRide = () => deviceStorage.remove(storageKey());

function storedRide() {
  const { code, em, ate } = deviceStorage.getJson<Partial<TraziUltimaCorrida>>(storageKey()) ?? {};
  const isExpired = ate ? serverNow() > ate : em ? serverNow() - em > LIFETIME_MS : false;
  if (isExpired) forgetRide();
  return isExpired ? {} : { code, isBooked: !!ate };
}

/** For so long an unpaid ride comes back by itself; from then on it only waits in the history. */
const OWED_MS = 7 * DAY_MS;
/** Unpaid rides that the passenger has put aside to ask for another: the next reload brings them back. */
const putAside = new Set<string>();

export const putRideAside = (code: string) => putAside.add(code);

const TIMEOUT_MS = 5000;
const listRides = () =>
  get<{ rides: TraziRideItem[] }>('/api/trazi/rides', { timeoutMs: TIMEOUT_MS }).then(
    ({ rides }) => rides,
    () => [],
  );

const awaitedOf = (rides: TraziRideItem[]) => rides.find(({ status }) => !isFinal(status) && status !== 'agendada')?.code;

/** What somebody waits for or sits in now, whichever device asked for it. */
export const findAwaitedRide = async () => awaitedOf(await listRides());

/** A ride's code, where a notice has named it by its number. */
export const codeOfRide = async (name: string) => (await listRides()).find(({ id, code }) => [code, `${id}`].includes(name))?.code;

/** The ride to go on with: the one that this device remembers, or else one that was asked for on another, or is still to be paid. */
export async function findLastRide(): Promise<string | undefined> {
  const { code: stored, isBooked } = storedRide();
  // While one is booked, another may be on its way.
  if ((stored && !isBooked) || !state.user) return stored;
  const rides = await listRides();
  const isOwed = ({ aPagar, code, em }: TraziRideItem) => aPagar && !putAside.has(code) && serverNow() - em < OWED_MS;
  return awaitedOf(rides) ?? stored ?? (rides.find(({ status }) => !isFinal(status)) ?? rides.find(isOwed))?.code;
}
