import { reaisToCents } from '../../../../../common/money';
import type { PagamentoPedido, TraziProduct, TraziQuote, TraziStore, VeiculoEntrega } from '../../../records';

const MAX_QUANTITY = 30;
const MIN_ORDER_CENTS = 1000;

/** What somebody is ordering. It stays until the sheet opens again. */
export const TRAZI_SHEET = {
  loja: null as TraziStore | null,
  veiculo: 'moto' as VeiculoEntrega,
  /** What the delivery to the typed address costs; null until it is known. */
  cotacao: null as TraziQuote | null,
  menu: [] as TraziProduct[],
  /** The quantity of each product, in the order in which they were chosen. */
  itens: new Map<number, number>(),
  pagamento: 'dinheiro' as PagamentoPedido,
};

export function changeQuantity(id: number, delta: number) {
  const { itens } = TRAZI_SHEET;
  const quantity = Math.min(MAX_QUANTITY, Math.max(0, (itens.get(id) ?? 0) + delta));
  if (quantity) itens.set(id, quantity);
  else itens.delete(id);
}

export function traziSheetSubtotalCents() {
  const { itens, menu } = TRAZI_SHEET;
  return menu.reduce((sum, { id, preco }) => sum + reaisToCents(preco) * (itens.get(id) ?? 0), 0);
}

/** The price of the delivery with the chosen vehicle. */
export const traziSheetOpcaoFrete = () => TRAZI_SHEET.cotacao?.opcoes.find(({ id }) => id === TRAZI_SHEET.veiculo);

export const totalCents = () => traziSheetSubtotalCents() + reaisToCents(traziSheetOpcaoFrete()?.preco ?? 0);

export const minimumCents = () => reaisToCents(TRAZI_SHEET.loja?.min ?? 0) || MIN_ORDER_CENTS;
