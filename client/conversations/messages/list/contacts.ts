import { joined } from '../../../../common/text';
import { must } from '../../../shell/dom/query';
import { html, put } from '../../../shell/html';
import { get } from '../../../shell/request';
import { state } from '../../../shell/state';
import { avatar } from '../../../shell/ui/avatar';
import { withBusyButton } from '../../../shell/ui/busy-button';
import { icon } from '../../../shell/ui/icon';
import { emptyBlock, showList } from '../../../shell/ui/list';
import { abrirPapoCom } from '../../open';
import type { Contact } from '../records';
import { view } from './view';

const SEARCH_DEBOUNCE_MS = 320;

const panel = must('#pr-new-panel', view);
const field = must<HTMLInputElement>('#pr-search-input', view);
const list = must('#pr-contacts-list', view);

/** Wires the panel for a new conversation, which takes the list's place while it is open. */
export function initContacts() {
  view.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('[data-new-conversation]')) togglePanel(panel.hidden === true);
  });
  must('#pr-new-close', view).addEventListener('click', () => togglePanel(false));

  let debounce = 0;
  field.addEventListener('input', () => {
    window.clearTimeout(debounce);
    debounce = window.setTimeout(() => loadPrContacts(field.value.trim()), SEARCH_DEBOUNCE_MS);
  });
  field.addEventListener('keydown', ({ key }) => key === 'Escape' && togglePanel(false));

  list.addEventListener('click', async ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>('[data-contact]');
    if (button && (await withBusyButton(button, () => abrirPapoCom(button.dataset.contact)))) togglePanel(false);
  });
}

function togglePanel(open: boolean) {
  const hadFocus = panel.contains(document.activeElement);
  panel.hidden = !open;
  must('#pr-inbox', view).hidden = open;
  if (open) {
    field.value = '';
    field.focus();
    void loadPrContacts('');
  } else if (hadFocus) must('#pr-search-toggle', view).focus();
}

/** Lists the person's contacts, or whoever matches `query`. */
async function loadPrContacts(query: string) {
  if (!state.user) return put(list, emptyBlock('Entre na Voralê para ver seus contatos.'));
  const path = query ? `/api/dm/contacts?q=${encodeURIComponent(query)}` : '/api/dm/contacts?filter=todos';
  await showList(list, {
    load: async (signal) => (await get<{ contacts: Contact[] }>(path, { signal })).contacts,
    row: contactRow,
    loading: html`<p class="loading">Buscando…</p>`,
    empty: `Nenhum contato encontrado.${query ? '' : ' Digite o nome de quem você procura.'}`,
  });
}

const contactRow = ({ sub, name, handle, picture, city }: Contact) => html`
  <button class="row" data-contact="${sub}">
    ${avatar(name, picture)}
    <span class="grow"><span class="name cut"><bdi>${name}</bdi></span><span class="meta cut">${joined(handle && `@${handle}`, city)}</span></span>
    ${icon('plus')}
  </button>`;
