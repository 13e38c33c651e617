import { line, list, number, oneOf, record, recordId, required, text, whole } from '../../core/validate';
import { deliveryVehicles } from './prices';

const MALFORMED_LINE = 'Um item do pedido veio em um formato que não entendemos. Monte o carrinho de novo.';

const item = record({
  id: required(recordId('O item'), MALFORMED_LINE),
  qtd: required(whole(1, 30, 'A quantidade'), MALFORMED_LINE),
  /** What the customer read. */
  nome: text(200, 'O item'),
});

/** What an order says, whether it is placed with an account or on the store's page. */
export const orderFields = {
  items: list(required(item, MALFORMED_LINE), 100, 'O pedido'),
  endereco: line(240, 'O endereço'),
  vehicle: oneOf(deliveryVehicles, 'O veículo').default('moto'),
  payment: oneOf(['dinheiro', 'pix', 'cartao'], 'O pagamento').default('dinheiro'),
  nome: line(60, 'O nome'),
  notes: text(200, 'A observação'),
  scheduledAt: whole(1, Number.MAX_SAFE_INTEGER, 'O horário'),
  total: number(0, 1_000_000, 'O total'),
};
