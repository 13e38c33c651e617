import { must } from '../../shell/dom/query';
import { redraw } from '../../shell/dom/redraw';
import { html } from '../../shell/html';
import { dataHora, R$, thousands } from '../frame/format';
import { nothing, table } from '../frame/pieces';
import { api } from '../frame/request';
import { onLoad } from '../frame/tabs';
import type { PagamentosRecebidos } from './records';

const KINDS = new Map([
  ['badge', 'Rove divi'],
  ['market', 'Viviz od Evoz'],
]);

export async function carregarPagamentos() {
  const { payments, total, total_cents } = await api<PagamentosRecebidos>('/api/admin/payments');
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
      ? html`
          <p>Total registrado: <b>${R$(total_cents)}</b>${rows.length < total && html` <span class="meta">em ${thousands(total)} pagamentos. Abaixo, os ${rows.length} mais recentes.</span>`}</p>
          ${table(['Data', 'Tipo', 'Cliente', 'Descrição', 'Valor'], rows)}`
      : nothing('Nenhum pagamento registrado ainda.'),
  );
}

onLoad('payments', carregarPagamentos);
