import { showSignInHint } from '../../../shell/account/guest';
import { $ } from '../../../shell/dom/query';
import { html, put } from '../../../shell/html';
import { api, failureText } from '../../../shell/request';
import { navigateTo } from '../../../shell/router';
import { state } from '../../../shell/state';
import { icon } from '../../../shell/ui/icon';
import { prToast } from '../../format';
import { face } from '../icons';
import type { Contact, ConvAbertura } from '../records';

const part = <E extends HTMLElement>(id: string) => $<E>(`#${id}`) as E;

/** A search waits until the typing has stopped for a moment. */
const PAUSE = 320;

/** The panel above the list where people find somebody to write to. */
export function startContacts() {
  const panel = part('pr-new-panel');
  const field = part<HTMLInputElement>('pr-search-input');
  const close = () => {
    panel.hidden = true;
  };

  for (const button of document.querySelectorAll('#view-mensagens [data-new]'))
    button.addEventListener('click', () => {
      panel.hidden = !panel.hidden;
      if (panel.hidden) return;
      void loadPrContacts('');
      field.focus();
      field.select();
    });
  part('pr-new-close').addEventListener('click', close);

  let pause = 0;
  field.addEventListener('input', () => {
    window.clearTimeout(pause);
    pause = window.setTimeout(() => loadPrContacts(field.value.trim()), PAUSE);
  });
  field.addEventListener('keydown', ({ key }) => key === 'Escape' && close());

  part('pr-contacts-list').addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>('[data-contact]');
    if (button) void open(button);
  });
}

async function open(button: HTMLButtonElement) {
  if (!state.user) return void showSignInHint();
  button.disabled = true;
  try {
    const body = JSON.stringify({ sub: button.dataset.contact });
    const { convId, error } = await api<ConvAbertura>('/api/conversations', { method: 'POST', body });
    if (convId) await navigateTo(`/devu-vave/${convId}`);
    else if (error) prToast(error);
  } catch (error) {
    prToast(failureText(error));
  } finally {
    button.disabled = false;
  }
}

let asked = 0;

/** Fills the panel with the people whom the person knows, or with whom a search finds. */
export async function loadPrContacts(query: string) {
  const place = part('pr-contacts-list');
  const say = (text: string) => put(place, html`<p class="meta">${text}</p>`);
  if (!state.user) return say('Entre na Voralê para ver seus contatos.');
  const mine = ++asked;
  say('Buscando…');
  const path = query ? `/api/dm/contacts?q=${encodeURIComponent(query)}` : '/api/dm/contacts?filter=todos';
  const reply = await api<{ contacts?: Contact[] }>(path).catch(() => null);
  if (mine !== asked) return; // somebody has typed on
  if (!reply?.contacts?.length) return say('Nenhum contato encontrado.');
  put(place, html`${reply.contacts.map(contactRow)}`);
}

const contactRow = ({ sub, name, picture, city }: Contact) => html`
  <button class="row" data-contact="${sub}">
    <span class="avatar">${face(name, picture)}</span>
    <span class="grow"><span class="name cut"><bdi>${name}</bdi></span>${city && html`<span class="meta cut">${city}</span>`}</span>
    ${icon('plus')}
  </button>`;
