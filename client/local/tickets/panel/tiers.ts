import { must } from '../../../shell/dom/query';
import { html } from '../../../shell/html';
import { del, get, post } from '../../../shell/request';
import { avisoRapido } from '../../../shell/toast';
import { formValues, showFailureIn } from '../../../shell/ui/form';
import { onSubmit } from '../../../shell/ui/submit';
import { requireWhole } from '../../../shell/ui/typed-field';
import type { Lote } from '../records';
import type { Panel } from '.';
import { tkAgir } from './dialog';

/** Batches with a price and places of their own. */
export async function showTiers({ path, signal, draw, reload }: Panel) {
  const { tiers } = await get<{ tiers: Lote[] }>(`${path}/tiers`, { signal });
  const box = draw(html`
    <p class="hint">Lotes separam preço e vagas (VIP, meia-entrada, mesa). O limite do evento continua valendo.</p>
    <div class="list">${tiers.length ? tiers.map(tierRow) : html`<p class="meta">Nenhum lote criado.</p>`}</div>
    <form class="ask-text">
      <p class="field"><label for="tk-lote-nome">Nome do lote</label><input id="tk-lote-nome" name="name" maxlength="40" placeholder="VIP, Meia, Mesa…" autocomplete="off"></p>
      <div class="two">
        <p class="field"><label for="tk-lote-preco">Preço</label><input id="tk-lote-preco" name="price" maxlength="40" placeholder="R$ 80" autocomplete="off"></p>
        <p class="field"><label for="tk-lote-vagas">Vagas (0 = sem limite)</label><input id="tk-lote-vagas" name="qty" value="0" inputmode="numeric" maxlength="13" autocomplete="off"></p>
      </div>
      <button class="btn wide">Criar lote</button>
    </form>
    <p class="notice form-message" role="status" hidden></p>`);

  const create = async (form: HTMLFormElement) => {
    const { name, price } = formValues(form);
    const qty = requireWhole(must<HTMLInputElement>('[name=qty]', form), 0, 100_000);
    await post(`${path}/tiers`, { name, price, qty });
    avisoRapido('Lote criado.');
    await reload();
  };
  onSubmit(must('form', box), create, showFailureIn('Erro.'));
  must('.list', box).addEventListener('click', async ({ target }) => {
    const button = (target as Element).closest('button');
    if (!button || !window.confirm('Remover este lote?')) return;
    if (await tkAgir(button, () => del(`${path}/tiers/${button.value}`), 'Lote removido.')) await reload();
  });
}

const tierRow = ({ id, name, price, qty, emitidos }: Lote) => html`
  <div class="row">
    <p class="grow"><b class="name"><bdi>${name}</bdi>${price && html` · <bdi>${price}</bdi>`}</b><span class="meta">${emitidos ?? 0}${qty > 0 && `/${qty}`} emitidos</span></p>
    <button type="button" class="btn quiet small" value="${id}">remover</button>
  </div>`;
