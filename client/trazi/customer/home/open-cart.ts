import { formatCents } from '../../../../common/money';
import { must } from '../../../shell/dom/query';
import { reopenSheet } from '../orders/sheet';
import { traziSheetSubtotalCents } from '../orders/sheet/state';
import { sheet } from '../orders/sheet/view';
import { view } from './view';

const button = must('#trazi-continuar', view);

/** Keeps what was chosen at hand after the order sheet has closed, until another store is opened. */
export function offerOpenCart() {
  sheet.addEventListener('close', () => {
    const cents = traziSheetSubtotalCents();
    must('#trazi-continuar-valor', button).textContent = formatCents(cents);
    button.hidden = !cents;
    must('#trazi-sacola', view).hidden = !!cents; // it says that nothing has been chosen
  });
  button.addEventListener('click', reopenSheet);
}
