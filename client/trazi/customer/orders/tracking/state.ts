import { orderPath as pathOfOrder } from '../../../paths';
import type { TraziOrder } from '../../../records';

/** The order on screen. */
export const TRAZI_PEDIDO = {
  code: '',
  status: undefined as TraziOrder['statusInterno'] | undefined,
  entregador: undefined as TraziOrder['entregador'],
  /** Asks the server again, at once. */
  refresh: undefined as (() => Promise<void>) | undefined,
};

export const orderPath = (action: string) => pathOfOrder(TRAZI_PEDIDO.code, action);
