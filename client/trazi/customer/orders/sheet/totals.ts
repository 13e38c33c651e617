import { dinheiro } from '../../../format';
import { traziDinheiro } from '../../text';
import { totalCents, traziSheetOpcaoFrete, traziSheetSubtotalCents } from './state';
import { part } from './view';

const orderButton = part<HTMLButtonElement>('pedir');

/** Shows what the order costs as it stands. */
export function traziSheetAtualizarTotais() {
  const subtotal = traziSheetSubtotalCents();
  const option = traziSheetOpcaoFrete();
  part('subtotal').textContent = dinheiro(subtotal / 100);
  part('frete').textContent = option ? (option.freteGratis ? 'Grátis' : traziDinheiro(option.preco)) : 'Informe o endereço';
  part('total').textContent = dinheiro(totalCents() / 100);
  part('soma').hidden = !option; // without the delivery it is no total
  if (orderButton.ariaBusy !== 'true') orderButton.disabled = !subtotal;
}
