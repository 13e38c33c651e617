import type { ConversationList, Group } from '../../conversations/records';
import { showSignInHint } from '../../shell/account/guest';
import { must } from '../../shell/dom/query';
import { add, html } from '../../shell/html';
import { postOnce } from '../../shell/net/post-once';
import { appearsOnline } from '../../shell/presence';
import { get } from '../../shell/request';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { icon } from '../../shell/ui/icon';

/** Where a link can be sent without leaving the app. */
const DESTINATIONS = {
  dm: {
    symbol: 'message-circle',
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
    symbol: 'users',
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
  <div id="share-destinos">${Object.entries(DESTINATIONS).map(
    ([kind, { symbol, select, button, label, choose }]) => html`
      <div class="row">
        ${icon(symbol)}
        <p class="field"><label class="name" for="${select}">${label}</label><select id="${select}"><option value="">${choose}</option></select></p>
        <button class="btn quiet small" id="${button}" data-share="${kind}" aria-label="${label}">Enviar</button>
      </div>`,
  )}</div>`;

/** Offers the person's conversations and groups in a sheet that has just opened. */
export function carregarDestinosCompartilhar(sheet: HTMLElement) {
  if (!appearsOnline()) return;
  for (const { select, load } of Object.values(DESTINATIONS)) {
    const field = must(`#${select}`, sheet);
    load().then(
      (options) => add(field, html`${options.map(({ id, name }) => html`<option value="${id}">${name}</option>`)}`),
      () => add(field, html`<option disabled>A lista não chegou. Feche e abra de novo.</option>`),
    );
  }
}

async function loadConversations() {
  const { conversations = [] } = await get<ConversationList>('/api/conversations');
  return conversations.filter(({ closed }) => !closed).map(({ id, peer_name }) => ({ id, name: peer_name || 'Conversa' }));
}

/** One's own first, then the open rooms. One of the two lists is better than none. */
async function loadGroups() {
  const requests = ['meus=1', 'tipo=publica&city=todas'].map((query) => get<{ groups?: Group[] }>(`/api/groups?${query}`));
  await Promise.any(requests);
  const groups = (await Promise.allSettled(requests)).flatMap((one) => (one.status === 'fulfilled' && one.value.groups) || []);
  const byId = new Map(groups.map((group) => [group.id, group]));
  return [...byId.values()].map(({ id, name, tipo }) => ({ id, name: tipo === 'privada' ? name : `${name} (sala aberta)` }));
}

/** Sends a text to the conversation or group that was chosen in the sheet; true when it has arrived. */
export async function enviarCompartilhamentoDestino(kind: keyof typeof DESTINATIONS, sheet: HTMLElement, body: string) {
  if (!state.user) return void showSignInHint();
  const { select, missing, sent, path } = DESTINATIONS[kind];
  const choice = must<HTMLSelectElement>(`#${select}`, sheet);
  if (!choice.value) {
    choice.focus();
    return avisoRapido(missing);
  }
  await postOnce(`${path}/${choice.value}/messages`, { body }, { about: body });
  avisoRapido(sent);
  return true;
}
