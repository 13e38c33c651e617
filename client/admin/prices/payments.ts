import { must } from '../../shell/dom/query';
import { redraw } from '../../shell/dom/redraw';
import { html } from '../../shell/html';
import { onAction } from '../frame/actions';
import { dataHora, R$, thousands } from '../frame/format';
import { mark, nothing, table } from '../frame/pieces';
import { api, postState } from '../frame/request';
import { confirmarAdmin } from '../frame/sheets';
import { onLoad, showDone } from '../frame/tabs';
import type { Pagamento, PagamentosRecebidos } from './records';

const KINDS = new Map([
  ['badge', 'Rove divi'],
  ['market', 'Viviz od Evoz'],
]);

/** What was paid and bought nothing stands first in the list until somebody has returned it. */
const refund = ({ id, devolucao }: Pagamento) =>
  devolucao === 'pendente'
    ? html` ${mark('a devolver', 'bad')} <button class="btn small quiet" data-payment-refund="${id}">Já devolvi</button>`
    : devolucao && html` ${mark('devolvido')}`;

export async function carregarPagamentos() {
  const { payments, total, total_cents } = await api<PagamentosRecebidos>('/api/admin/payments');
  const rows = payments.map((payment) => [
    dataHora(payment.created_at),
    KINDS.get(payment.kind) ?? 'Publicidade',
    html`<bdi>${payment.name || payment.sub || '—'}</bdi>`,
    payment.devolucao ? html`${payment.note}${refund(payment)}` : payment.note,
    R$(payment.amount_cents),
  ]);
  redraw(
    must('#payments-box'),
    rows.length
      ? html`
          <p>Total registrado: <b>${R$(total_cents)}</b>${rows.length < total && html` <span class="meta">em ${thousands(total)} pagamentos. Abaixo, os ${rows.length} mais recentes.</span>`}</p>
          ${table(['Data', 'Tipo', 'Cliente', 'Descrição', 'Valor'], rows)}`
      : nothing('Nenhum pagamento registrado ainda.'),
  );
}

onAction('data-payment-refund', async (id) => {
  const desc = 'O valor sai da lista do que falta devolver. O Pix de volta é você quem faz, pelo banco.';
  if (!(await confirmarAdmin('O dinheiro já voltou?', 'Já devolvi', desc))) return;
  await postState(`/api/admin/payments/${encodeURIComponent(id)}/refund`);
  await showDone('Devolução registrada.');
});

onLoad('payments', carregarPagamentos);
