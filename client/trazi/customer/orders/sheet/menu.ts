import { must } from '../../../../shell/dom/query';
import { html, put } from '../../../../shell/html';
import { latest } from '../../../../shell/net/latest';
import { get } from '../../../../shell/request';
import { icon } from '../../../../shell/ui/icon';
import { emptyBlock } from '../../../../shell/ui/list';
import { retryBlock } from '../../../../shell/ui/retry';
import type { TraziProduct } from '../../../records';
import { traziDinheiro } from '../../text';
import { changeQuantity, TRAZI_SHEET } from './state';
import { traziSheetAtualizarTotais } from './totals';
import { part, sheet } from './view';

const list = part('menu');
const nextMenu = latest();

/** Loads what the open store sells. */
export async function traziSheetCarregarMenu() {
  const { loja } = TRAZI_SHEET;
  if (!loja) return;
  const signal = nextMenu();
  try {
    const { produtos = [], store } = await get<{ produtos?: TraziProduct[]; store?: { min?: number } }>(
      `/api/trazi/stores/${loja.id}/menu`,
      { signal },
    );
    TRAZI_SHEET.menu = produtos;
    for (const id of TRAZI_SHEET.itens.keys()) if (!produtos.some((product) => product.id === id)) TRAZI_SHEET.itens.delete(id);
    if (store?.min) loja.min = store.min; // what is shown is what is asked for
    drawMinimum();
    traziSheetDesenharMenu();
    traziSheetAtualizarTotais();
  } catch {
    if (!signal.aborted) list.replaceChildren(retryBlock('Não foi possível carregar o cardápio agora.', traziSheetCarregarMenu));
  }
}

export function drawMinimum() {
  const min = TRAZI_SHEET.loja?.min;
  part('min').textContent = min ? `Pedido mínimo ${traziDinheiro(min)}` : '';
}

export const drawMenuLoading = () => put(list, html`<p class="loading" role="status">Carregando o cardápio…</p>`);

function traziSheetDesenharMenu() {
  const { menu } = TRAZI_SHEET;
  if (!menu.length) return put(list, emptyBlock('Essa loja ainda não tem itens cadastrados.'));
  put(list, html`${menu.map(productRow)}`);
  for (const { id } of menu) drawQuantity(id);
}

const productRow = ({ id, nome, descricao, categoria, preco, imagem }: TraziProduct) => html`
  <div class="row product" data-produto="${id}">
    ${imagem && html`<img src="${imagem}" alt="" width="160" height="160" loading="lazy" decoding="async">`}
    <p class="grow"><bdi class="name">${nome}</bdi><span class="meta">${descricao || categoria}</span><span class="price inline">${traziDinheiro(preco)}</span></p>
    <div class="quantity">
      <button class="icon-btn" data-menos="${id}" aria-label="Tirar um ${nome}">${icon('minus')}</button>
      <output></output>
      <button class="icon-btn" data-mais="${id}" aria-label="Adicionar um ${nome}">${icon('plus')}</button>
    </div>
  </div>`;

/** In its row, so that the focus and the pictures stay as they are. */
function drawQuantity(id: number) {
  const row = must(`[data-produto="${id}"]`, list);
  const quantity = TRAZI_SHEET.itens.get(id) ?? 0;
  row.classList.toggle('chosen', quantity > 0);
  must('output', row).textContent = String(quantity);
  const less = must<HTMLButtonElement>('[data-menos]', row);
  if (!quantity && document.activeElement === less) must('[data-mais]', row).focus();
  less.disabled = !quantity;
}

sheet.addEventListener('click', ({ target }) => {
  const { mais, menos } = (target as Element).closest('button')?.dataset ?? {};
  if (mais) traziSheetMudarQtd(Number(mais), 1);
  else if (menos) traziSheetMudarQtd(Number(menos), -1);
});

function traziSheetMudarQtd(id: number, delta: number) {
  changeQuantity(id, delta);
  drawQuantity(id);
  traziSheetAtualizarTotais();
}
