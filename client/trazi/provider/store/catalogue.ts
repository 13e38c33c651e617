import { plainCents, reaisToCents } from '../../../../common/money';
import { must } from '../../../shell/dom/query';
import { redraw } from '../../../shell/dom/redraw';
import { html, put } from '../../../shell/html';
import { del, failureText, get, isAbort, post, refusalText, wasAnswered } from '../../../shell/request';
import { confirmarAcao } from '../../../shell/sheet';
import { avisoRapido } from '../../../shell/toast';
import { withBusyButton } from '../../../shell/ui/busy-button';
import { formValues } from '../../../shell/ui/form';
import { retryBlock } from '../../../shell/ui/retry';
import { onSubmit, sendChanges, setAsDrawn } from '../../../shell/ui/submit';
import { requireReais } from '../../../shell/ui/typed-amount';
import type { ProdutoDoParceiro, ProdutosDoParceiro } from '../../records';
import { field, showFailure, showMessage } from '../form';
import { dinheiro } from '../format';
import { lerFoto, setupPhotoField } from './photo';
import { root } from './root';

const form = must<HTMLFormElement>('#par-produto-form', root);
const box = must('#par-produtos', root);
let produtos: ProdutoDoParceiro[] = [];
setupPhotoField(form);

/** Loads and draws the store's menu. What is on screen stays until the new one is there. */
export async function carregarProdutosParceiro(signal?: AbortSignal) {
  if (!box.children.length) put(box, html`<p class="loading">Carregando produtos…</p>`);
  try {
    const reply = await get<ProdutosDoParceiro>('/api/trazi/partner/products', { signal });
    produtos = reply.produtos;
    must('#par-novo-produto', root).hidden = !reply.loja;
    must('#par-importar', root).hidden = !reply.loja;
    must('#par-vitrine-dica', root).hidden = produtos.some(({ imagem }) => imagem);
    redraw(
      box,
      produtos.length
        ? html`<ul>${produtos.map(product)}</ul>`
        : html`<p class="waiting">${
            reply.loja
              ? 'Nenhum produto ainda. Toque em “+ Produto”, capriche na foto e salve.'
              : 'Crie sua loja acima para cadastrar produtos com foto.'
          }</p>`,
    );
  } catch (error) {
    if (!isAbort(error)) box.replaceChildren(retryBlock(failureText(error), () => carregarProdutosParceiro(signal)));
  }
}

const product = ({ id, nome, preco, categoria, imagem, ativo }: ProdutoDoParceiro) => html`
  <li class="row product">
    ${imagem ? html`<img src="${imagem}" alt="" width="64" height="64" loading="lazy" decoding="async">` : html`<span class="no-photo meta">sem foto</span>`}
    <span class="grow"><span class="name">${nome}</span><span class="meta">${dinheiro(preco)} · ${categoria || 'Destaques'}${!ativo && ' · pausado'}</span></span>
    <span class="buttons">
      <button type="button" class="btn quiet small" data-product="edit" value="${id}" aria-label="Editar ${nome}">Editar</button>
      <button type="button" class="btn quiet small" data-product="delete" value="${id}" aria-label="Excluir ${nome}">Excluir</button>
    </span>
  </li>`;

function openForm(of?: ProdutoDoParceiro) {
  form.reset();
  const values = {
    id: of?.id,
    nome: of?.nome,
    preco: of && plainCents(reaisToCents(of.preco)),
    categoria: of?.categoria,
    descricao: of?.descricao,
  };
  for (const [name, value] of Object.entries(values)) field(form, name).value = String(value ?? '');
  setAsDrawn(form);
  showMessage(form, '');
  form.hidden = false;
  field(form, 'nome').focus();
}

/** Whoever changed a product far down the menu goes on from there. */
function closeForm() {
  const id = field(form, 'id').value;
  form.reset();
  field(form, 'id').value = '';
  showMessage(form, '');
  form.hidden = true;
  box.querySelector<HTMLElement>(`[data-product="edit"][value="${id}"]`)?.focus();
}

function readForm(form: HTMLFormElement) {
  const { nome, preco, categoria, descricao } = formValues(form);
  return { nome, preco: requireReais(preco), categoria, descricao };
}

async function save() {
  const id = Number(field(form, 'id').value);
  const foto = await lerFoto(field(form, 'foto').files?.[0]);
  const send = (values: object) => post('/api/trazi/partner/products', { ...values, ...(id && { id }), foto });
  await (id ? sendChanges(form, readForm, send) : send(readForm(form)));
  closeForm();
  await carregarProdutosParceiro();
}
onSubmit(form, save, (error, form) => {
  showFailure(error, form);
  if (!wasAnswered(error)) void carregarProdutosParceiro(); // it may hold: the next form must not begin with what was before
});

async function deleteProduct(id: number) {
  const desc = 'Ele sai da loja e ninguém consegue mais pedir.';
  if (!(await confirmarAcao('Excluir produto?', 'Excluir do cardápio', { desc, cancelar: 'Manter' }))) return;
  try {
    await del(`/api/trazi/partner/products/${id}`);
  } catch (error) {
    return avisoRapido(refusalText(error, 'Não foi possível excluir.'));
  }
  if (field(form, 'id').value === String(id)) closeForm();
  await carregarProdutosParceiro();
}

box.addEventListener('click', ({ target }) => {
  const button = (target as Element).closest<HTMLButtonElement>('button[data-product]');
  if (!button) return;
  const id = Number(button.value);
  if (button.dataset.product === 'delete') void withBusyButton(button, () => deleteProduct(id));
  else openForm(produtos.find((one) => one.id === id));
});

must('#par-novo-produto', root).addEventListener('click', () => openForm());
must('#pp-cancelar', form).addEventListener('click', closeForm);
