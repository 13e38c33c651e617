import { must } from '../../../shell/dom/query';
import { html } from '../../../shell/html';
import { del, get, post } from '../../../shell/request';
import { avisoRapido } from '../../../shell/toast';
import { formValues, showFailureIn } from '../../../shell/ui/form';
import { icon } from '../../../shell/ui/icon';
import { onSubmit } from '../../../shell/ui/submit';
import type { DoorWorker } from '../records';
import { tkCopiar } from '../ticket';
import type { Panel } from '.';
import { tkAgir } from './dialog';

/** Who lets people in, each with a link of their own. */
export async function showStaff({ path, signal, draw, reload }: Panel) {
  const { staff } = await get<{ staff: DoorWorker[] }>(`${path}/door/staff`, { signal });
  const box = draw(html`
    <p class="hint">Cada pessoa da portaria recebe um link próprio: assim o painel mostra quem validou cada entrada.</p>
    <div class="list">${staff.length ? staff.map(workerRow) : html`<p class="meta">Só você tem o link da portaria.</p>`}</div>
    <form class="ask-text">
      <p class="field"><label for="tk-porteiro">Nome de quem fica na porta</label><input id="tk-porteiro" name="name" maxlength="40" placeholder="Biu da porta" autocomplete="off"></p>
      <button class="btn wide">Criar link</button>
    </form>
    <p class="notice form-message" role="status" hidden></p>`);

  const create = async (form: HTMLFormElement) => {
    const { url } = await post<Pick<DoorWorker, 'url'>>(`${path}/door/staff`, formValues(form));
    avisoRapido('Link criado e copiado.');
    await tkCopiar(url, 'Link da portaria copiado.');
    await reload();
  };
  onSubmit(must('form', box), create, showFailureIn('Erro.'));
  must('.list', box).addEventListener('click', async ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>('button[value]');
    if (!button || !window.confirm('Remover o link desta pessoa?')) return;
    if (await tkAgir(button, () => del(`${path}/door/staff/${button.value}`), 'Link removido.', 'Erro ao remover.')) await reload();
  });
}

const workerRow = ({ id, name, url }: DoorWorker) => html`
  <div class="row">
    <b class="grow name"><bdi>${name}</bdi></b>
    <button type="button" class="icon-btn" data-copia="${url}" aria-label="copiar link">${icon('copy')}</button>
    <button type="button" class="btn quiet small" value="${id}">remover</button>
  </div>`;
