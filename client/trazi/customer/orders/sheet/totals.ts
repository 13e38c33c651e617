import { formatCents } from '../../../../../common/money';
import { blockReload } from '../../../../shell/boot/reload-guard';
import { traziDinheiro } from '../../text';
import { totalCents, traziSheetOpcaoFrete, traziSheetSubtotalCents } from './state';
import { part } from './view';

const orderButton = part<HTMLButtonElement>('pedir');

/** Set while something is chosen, also after the sheet has closed: a new version of the page would empty the cart. */
let allowReload: (() => void) | undefined;

/** Shows what the order costs as it stands. */
export function traziSheetAtualizarTotais() {
  const subtotal = traziSheetSubtotalCents();
  const option = traziSheetOpcaoFrete();
  part('subtotal').textContent = formatCents(subtotal);
  part('frete').textContent = option ? (option.freteGratis ? 'Grátis' : traziDinheiro(option.preco)) : 'Informe o endereço';
  part('total').textContent = formatCents(totalCents());
  part('soma').hidden = !option; // without the delivery it is no total
  allowReload?.();
  allowReload = subtotal ? blockReload('writing') : undefined;
  if (orderButton.ariaBusy !== 'true') orderButton.disabled = !subtotal;
}
