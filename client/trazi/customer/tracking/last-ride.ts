import { HOUR_MS } from '../../../../common/time';
import { accountKey } from '../../../shell/device/draft';
import { deviceStorage } from '../../../shell/device/storage';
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
  const record: TraziUltimaCorrida = { code, em: Date.now(), ...(scheduledAt && { ate: scheduledAt + LIFETIME_MS }) };
  deviceStorage.setJson(storageKey(), record);
}

export const forgetRide = () => deviceStorage.remove(storageKey());

function storedRide() {
  const { code, em, ate } = deviceStorage.getJson<Partial<TraziUltimaCorrida>>(storageKey()) ?? {};
  const isExpired = ate ? Date.now() > ate : em ? Date.now() - em > LIFETIME_MS : false;
  if (isExpired) forgetRide();
  return isExpired ? {} : { code, isBooked: !!ate };
}

/** The ride to go on with: the one that this device remembers, or one that was asked for on another. */
export async function findLastRide(): Promise<string | undefined> {
  const { code: stored, isBooked } = storedRide();
  // While one is booked, another may be on its way.
  if ((stored && !isBooked) || !state.user) return stored;
  const { rides } = await get<{ rides: TraziRideItem[] }>('/api/trazi/rides').catch(() => ({ rides: [] }));
  const open = rides.filter(({ status }) => !isFinal(status));
  return open.find(({ status }) => status !== 'agendada')?.code ?? stored ?? open[0]?.code;
}
