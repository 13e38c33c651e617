import type { ConversationList, Group } from '../../conversations/records';
import { showSignInHint } from '../../shell/account/guest';
import { $ } from '../../shell/dom/query';
import { add, html } from '../../shell/html';
import { api } from '../../shell/request';
import { appearsOnline } from '../../shell/session';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';

/** Where a link can be sent without leaving the app. */
const DESTINOS = {
  dm: {
    select: 'share-conv',
    button: 'share-send-dm',
    label: 'Enviar no Devu Vave',
    choose: 'Escolher conversa…',
    missing: 'Escolha uma conversa.',
    sent: 'Enviado no Devu Vave ✓',
    path: '/api/conversations',
    load: loadConversations,
  },
  grupo: {
    select: 'share-group',
    button: 'share-send-group',
    label: 'Compartilhar em grupo',
    choose: 'Escolher grupo…',
    missing: 'Escolha um grupo.',
    sent: 'Compartilhado no grupo ✓',
    path: '/api/groups',
    load: loadGroups,
  },
};

export const destinations = html`
  <div id="share-destinos">${Object.entries(DESTINOS).map(
    ([kind, { select, button, label, choose }]) => html`
      <p class="field"><label for="${select}">${label}</label><select id="${select}"><option value="">${choose}</option></select></p>
      <button class="btn quiet" id="${button}" data-share="${kind}" aria-label="${label}">Enviar</button>`,
  )}</div>`;

/** Offers the person's conversations and groups in a sheet that has just opened. */
export function carregarDestinosCompartilhar(sheet: HTMLElement) {
  if (!appearsOnline()) return;
  for (const { select, load } of Object.values(DESTINOS)) {
    const place = $(`#${select}`, sheet) as HTMLElement;
    load().then(
      (options) => add(place, html`${options.map(({ id, name }) => html`<option value="${id}">${name}</option>`)}`),
      () => add(place, html`<option disabled>A lista não chegou. Feche e abra de novo.</option>`),
    );
  }
}

async function loadConversations() {
  const { conversations = [] } = await api<ConversationList>('/api/conversations');
  return conversations.map(({ id, peer_name }) => ({ id, name: peer_name || 'Conversa' }));
}

/** One's own first, then the open rooms. One of the two lists is better than none. */
async function loadGroups() {
  const asked = ['meus=1', 'tipo=publica&city=todas'].map((query) => api<{ groups?: Group[] }>(`/api/groups?${query}`));
  await Promise.any(asked);
  const groups = (await Promise.allSettled(asked)).flatMap((one) => (one.status === 'fulfilled' && one.value.groups) || []);
  const once = new Map(groups.map((group) => [group.id, group]));
  return [...once.values()].map(({ id, name, tipo }) => ({ id, name: tipo === 'privada' ? name : `${name} (sala aberta)` }));
}

/** Sends a text to the conversation or group that was chosen in the sheet; true when it has arrived. */
export async function enviarCompartilhamentoDestino(kind: keyof typeof DESTINOS, sheet: HTMLElement, body: string) {
  if (!state.user) return void showSignInHint();
  const { select, missing, sent, path } = DESTINOS[kind];
  const choice = $<HTMLSelectElement>(`#${select}`, sheet) as HTMLSelectElement;
  if (!choice.value) {
    choice.focus();
    return avisoRapido(missing);
  }
  const reply = await api(`${path}/${choice.value}/messages`, { method: 'POST', body: JSON.stringify({ body }) });
  if (reply.unauthorized) return void showSignInHint();
  avisoRapido(sent);
  return true;
}
