import { must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { onTyping } from '../frame/forms';
import { nothing } from '../frame/pieces';
import { api, errorText } from '../frame/request';
import type { ContatoPapo } from '../records';
import { falarCom } from './inbox';
import { contactRow } from './rows';

const box = must('#papo-nova-box');
const search = must<HTMLInputElement>('#papo-busca');
const results = must('#papo-resultados');
const toggle = must('#papo-nova');

async function papoBuscar() {
  const query = search.value.trim();
  put(results, nothing('Procurando…'));
  const isLatest = () => query === search.value.trim(); // else a newer search is on its way
  try {
    const { contatos } = await api<{ contatos: ContatoPapo[] }>(`/api/admin/papo/contatos?q=${encodeURIComponent(query)}`);
    if (isLatest()) renderPapoContatos(contatos);
  } catch (error) {
    if (isLatest()) put(results, nothing(errorText(error, 'Não foi possível buscar.')));
  }
}

function renderPapoContatos(list: ContatoPapo[]) {
  const none = 'Ninguém encontrado com esse nome. Tente o @usuário ou o e-mail.';
  put(results, list.length ? html`${list.map(contactRow)}` : nothing(none));
}

function papoAbrirBusca() {
  box.hidden = !box.hidden;
  toggle.ariaExpanded = String(!box.hidden);
  if (box.hidden) return;
  search.value = '';
  search.focus();
  void papoBuscar();
}

toggle.addEventListener('click', papoAbrirBusca);
onTyping(search, 260, papoBuscar);
results.addEventListener('click', ({ target }) => {
  const row = (target as Element).closest<HTMLElement>('[data-contato]');
  if (row) void falarCom(row.dataset.contato ?? '', Number(row.dataset.conv));
});
