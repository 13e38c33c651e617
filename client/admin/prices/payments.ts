import { must } from '../../shell/dom/query';
import { redraw } from '../../shell/dom/redraw';
import { html } from '../../shell/html';
import { dataHora, R$ } from '../frame/format';
import { nothing, table } from '../frame/pieces';
import { api } from '../frame/request';
import { onLoad } from '../frame/tabs';
import type { Pagamento } from './records';

const KINDS = new Map([
  ['badge', 'Rove divi'],
  ['market', 'Viviz od Evoz'],
]);

export async function carregarPagamentos() {
  const { payments, total_cents } = await api<{ payments: Pagamento[]; total_cents: number }>('/api/admin/payments');
  const rows = payments.map(({ created_at, kind, name, sub, note, amount_cents }) => [
    dataHora(created_at),
    KINDS.get(kind) ?? 'Publicidade',
    html`<bdi>${name || sub || '—'}</bdi>`,
    note,
    R$(amount_cents),
  ]);
  redraw(
    must('#payments-box'),
    rows.length
      ? html`<p>Total registrado: <b>${R$(total_cents)}</b></p>${table(['Data', 'Tipo', 'Cliente', 'Descrição', 'Valor'], rows)}`
      : nothing('Nenhum pagamento registrado ainda.'),
  );
}

onLoad('payments', carregarPagamentos);
