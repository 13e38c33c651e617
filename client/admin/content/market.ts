import { inQuotes, shorten } from '../../../common/text';
import { must } from '../../shell/dom/query';
import { redraw } from '../../shell/dom/redraw';
import { html } from '../../shell/html';
import { requireCents } from '../../shell/ui/typed-amount';
import { onAction } from '../frame/actions';
import { data, R$, reais } from '../frame/format';
import { firstOf, nothing, personName, table } from '../frame/pieces';
import { api } from '../frame/request';
import { confirmarAdmin, pedirValor } from '../frame/sheets';
import { onLoad, setCounter, showDone } from '../frame/tabs';
import { PRECOS } from '../overview/overview';
import { titled } from './pieces';
import type { AnuncioPendente } from './records';

const DEFAULT_DAYS = 15;

async function carregarMarket() {
  const { items, total } = await api<{ items: AnuncioPendente[]; total: number }>('/api/admin/market?status=pendente');
  const { anuncioPago, diasAnuncioPago, diasAnuncioGratis } = PRECOS;
  must('#market-desc').textContent =
    `Anúncios da Viviz od Evoz. Grátis: ${diasAnuncioGratis ?? '—'} dias. Pago: ${R$(anuncioPago)} por ${diasAnuncioPago ?? '—'} dias com destaque — ao aprovar, o anúncio entra no ar e o pagamento é registrado.`;
  setCounter('market', total);
  redraw(
    must('#market-box'),
    items.length
      ? html`${firstOf(items.length, total, 'anúncios')}${pendingTable(items)}`
      : nothing('Nenhum anúncio aguardando pagamento.'),
  );
}

const pendingTable = (items: AnuncioPendente[]) =>
  table(
    ['Anúncio', 'Vendedor', 'Cidade', 'Preço', 'Pedido em', 'Ações'],
    items.map(({ id, title, body, vendedor, vendedor_username, vendedor_sub, contact, city, price_cents, created_at }) => [
      titled(inQuotes(title), body && inQuotes(shorten(body, 66))),
      html`${personName(vendedor || vendedor_sub, vendedor_username)}<span class="meta">${contact ? html`<bdi>${inQuotes(contact)}</bdi>` : 'sem contato'}</span>`,
      city,
      R$(price_cents),
      data(created_at),
      html`
        <button class="btn small quiet" data-market="${id}" data-decisao="approve">Aprovar pagamento (${R$(PRECOS.anuncioPago)})</button>
        <button class="btn small quiet danger" data-market="${id}" data-decisao="remove" data-whose="${inQuotes(title)}, de ${vendedor_username ? `@${vendedor_username}` : vendedor}">Recusar</button>`,
    ]),
  );

async function approve(id: string) {
  const field = html`inputmode="decimal" autocomplete="off" pattern="[\\d.,]*"`;
  const typed = await pedirValor('Aprovar anúncio', reais(PRECOS.anuncioPago), 'Valor recebido pelo anúncio (R$):', 'Aprovar', field);
  if (typed === null) return;
  const days = PRECOS.diasAnuncioPago || DEFAULT_DAYS;
  await api(`/api/admin/market/${id}/approve`, { method: 'POST', body: { days, amount: requireCents(typed) } });
  await showDone(`Anúncio aprovado e no ar por ${days} dias.`);
}

async function refuse(id: string, whose = '') {
  if (!(await confirmarAdmin('Recusar anúncio?', 'Recusar', `${whose}. Ele não será publicado.`))) return;
  await api(`/api/admin/market/${id}/remove`, { method: 'POST' });
  await showDone('Anúncio recusado.');
}

onAction('data-market', (id, { dataset }) => (dataset.decisao === 'approve' ? approve(id) : refuse(id, dataset.whose)));

onLoad('market', carregarMarket);
