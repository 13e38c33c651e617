import { HOUR_MS } from '../../../../common/time';
import { deviceStorage } from '../../../shell/device/storage';
import { serverNow } from '../../../shell/net/clock';

/** The order that this device follows. */
interface FollowedOrder {
  code: string;
  /** When it was placed or opened. */
  em?: number;
  /** Until when a booked order is of interest. */
  ate?: number;
}

const KEY = 'trazi-ultimo-pedido';
const LIFETIME_MS = 6 * HOUR_MS;
const AFTER_SCHEDULED_MS = 2 * HOUR_MS;

/** Another tab may follow a newer one by now. */
export function forgetOrder(code: string) {
  if (deviceStorage.getJson<FollowedOrder>(KEY)?.code === code) deviceStorage.remove(KEY);
}

/** Keeps an order's code, so that its screen finds it again after a reload. */
export const followOrder = (code: string, scheduledAt?: number) =>
  deviceStorage.setJson(KEY, { code, em: serverNow(), ...(scheduledAt && { ate: scheduledAt + AFTER_SCHEDULED_MS }) });

export function followedOrder(): FollowedOrder | null {
  const order = deviceStorage.getJson<FollowedOrder>(KEY);
  if (!order?.code) return null;
  const end = order.ate ?? (order.em ? order.em + LIFETIME_MS : Number.POSITIVE_INFINITY);
  if (serverNow() <= end) return order;
  forgetOrder(order.code);
  return null;
}
