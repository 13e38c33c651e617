import { must } from '../../../shell/dom/query';
import { get } from '../../../shell/request';
import type { TraziOrderItem } from '../../records';
import { isFinal } from '../orders/status';
import { view } from './view';

const link = must<HTMLAnchorElement>('#trazi-andamento', view);

/** Tells of orders under way: whoever never got the answer, or sent one from another device, would order again. */
export async function showOrdersUnderWay(signal: AbortSignal) {
  const reply = await get<{ orders: TraziOrderItem[] }>('/api/trazi/orders?mine=1', { signal }).catch(() => null);
  if (!reply) return;
  const [order, ...more] = reply.orders.filter(({ statusInterno }) => !isFinal(statusInterno));
  link.hidden = !order;
  if (!order) return;
  link.href = more.length ? '/pedidos' : `/pedido/${order.code}`;
  must('.now', link).textContent = more.length ? `${more.length + 1} pedidos em andamento` : 'Pedido em andamento';
}
