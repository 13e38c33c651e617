import { must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { del, get, post } from '../../shell/request';
import { openSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { avatar } from '../../shell/ui/avatar';
import { withBusyButton } from '../../shell/ui/busy-button';
import { emptyBlock, showList } from '../../shell/ui/list';
import type { ListedPerson } from './records';

/** The two lists of people that a member keeps away, and how somebody leaves them. */
const LISTS = {
  bloqueados: {
    title: 'Pessoas bloqueadas',
    empty: 'Ninguém bloqueado.',
    action: 'Desbloquear',
    load: async (signal: AbortSignal) => (await get<{ blocked: ListedPerson[] }>('/api/users/blocked', { signal })).blocked,
    remove: (sub: string) => del(`/api/blocks/${encodeURIComponent(sub)}`),
  },
  silenciados: {
    title: 'Pessoas silenciadas',
    empty: 'Ninguém silenciado.',
    action: 'Voltar a ver',
    load: async (signal: AbortSignal) => (await get<{ muted: ListedPerson[] }>('/api/users/muted', { signal })).muted,
    remove: (sub: string) => post(`/api/users/${encodeURIComponent(sub)}/mute`, { muted: false }),
  },
};

/** Opens one of the lists over the settings. */
export async function cfgAbrirLista(tipo: keyof typeof LISTS) {
  const { title, empty, action, load, remove } = LISTS[tipo];
  const sheet = openSheet(title, html`<div class="listed">${!state.user && html`<p>Entre para gerenciar essa lista.</p>`}</div>`);
  if (!state.user) return;
  const box = must('.listed', sheet);
  const closed = new AbortController();
  sheet.addEventListener('close', () => closed.abort());
  box.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>('[data-sub]');
    if (!button) return;
    void withBusyButton(button, async () => {
      await remove(button.dataset.sub ?? '');
      button.closest('.row')?.remove();
      if (!box.querySelector('.row')) put(box, emptyBlock(empty));
    });
  });
  await showList(box, {
    load,
    empty,
    failure: 'Não foi possível carregar a lista agora.',
    signal: closed.signal,
    row: ({ sub, name, picture, username }) => html`
      <div class="row">
        ${avatar(name, picture)}
        <span class="grow"><bdi class="name cut">${name || 'Conta'}</bdi><span class="meta cut">${username && `@${username}`}</span></span>
        <button class="btn quiet small" data-sub="${sub}" aria-label="${action}: ${name}">${action}</button>
      </div>`,
  });
}
