import { rotuloSala, signOf } from '../../../../common/rooms';
import { showSignInHint } from '../../../shell/account/guest';
import { garantirScript } from '../../../shell/boot/modules';
import { followKeyboard } from '../../../shell/dom/keyboard';
import { html, put, type Value } from '../../../shell/html';
import { api, failureText, RequestFailure, showError } from '../../../shell/request';
import { navigateTo } from '../../../shell/router';
import { confirmarAcao } from '../../../shell/sheet';
import { state } from '../../../shell/state';
import { salaAviso } from '../../format';
import { onRefusal, pausarChatSala } from '../chat';
import { ligarAcoesMensagens } from '../chat/actions';
import { startWriting } from '../chat/compose';
import { nomeCidade } from '../city-name';
import { markOpen, showGruposView } from '../lists';
import type { GrupoDetalhe } from '../records';
import { grupos } from '../state';
import { changeGroup, renderAdminGrupo } from './admin';
import { prepararEntradaSala } from './entry';
import { loadEventos } from './meetups';
import { renderGrupoMembros } from './members';
import { panelButton, showPanel } from './panels';
import { part } from './view';

startWriting();
followKeyboard();
ligarAcoesMensagens(part('grupo-mensagens'));
onRefusal(loadGrupoDetail);

const head = part('grupo-head');
const say = (text: string, again = false) =>
  put(head, html`<p role="status">${text}</p>${again && html`<button class="btn quiet small" data-do="again">Tentar de novo</button>`}`);

/** Opens the room that the address names. */
export async function showGrupoView() {
  if (state.view !== 'grupo') return; // somebody has gone on while the code came
  leaveGrupo();
  grupos.current = null;
  say('Carregando…');
  for (const place of ['grupo-acoes', 'grupo-entrada', 'grupo-chat']) part(place).hidden = true;
  showLists();
  await loadGrupoDetail();
}

/** The lists stand beside the room where there is room for both. */
function showLists() {
  part('view-grupos').hidden = false;
  if (!part('salas-list').checkVisibility()) return;
  if (part('salas-list').querySelector('.room-card')) markOpen();
  else void showGruposView();
}

/** Stops what belongs to the room on screen: another one or another view follows. */
export function leaveGrupo() {
  grupos.opened++;
  showPanel();
  pausarChatSala();
}

/** Asks for the room and draws all of its page; again after each change of who belongs to it or runs it. */
export async function loadGrupoDetail() {
  const mine = ++grupos.opened;
  const id = Number(/^\/grupos\/(\d+)/.exec(location.pathname)?.[1]);
  if (!id) return;
  const known = document.body.matches('.guest, .signed-in');
  const data = await api<GrupoDetalhe>(`/api/groups/${id}`).catch((error: unknown) => error);
  if (mine !== grupos.opened) return;
  const { group } = data as Partial<GrupoDetalhe>;
  if (!group) {
    if (grupos.current) return showError(data); // what is drawn stays
    const missing = !(data instanceof Error) || (data instanceof RequestFailure && data.status === 404);
    return say(missing ? 'Sala não encontrada.' : failureText(data), !missing);
  }
  if (!known) return; // the page opens again for whoever is signed in
  const detail = data as GrupoDetalhe;
  const privada = group.tipo === 'privada';
  const voz = privada && detail.isMember && (await voiceIsOn(id));
  if (mine !== grupos.opened) return;
  grupos.current = detail;
  document.title = `${group.name} · Voralê`;
  drawHead(detail);
  drawActions(detail, voz);
  renderGrupoMembros();
  if (privada) {
    void loadEventos();
    renderAdminGrupo();
  }
  if (voz) void startVoice(id);
  prepararEntradaSala(id, privada, detail);
}

const voiceIsOn = (id: number) =>
  api<{ ativo?: boolean }>(`/api/voz/grupo?grupo=${id}`).then(
    ({ ativo }) => ativo === true,
    () => false,
  );

async function startVoice(id: number) {
  await garantirScript('voz');
  void window.Voz?.iniciar?.();
  window.Voz?.renderSala?.(id);
}

function drawHead({ group, online, viewerIsOwner, viewerCanModerate }: GrupoDetalhe) {
  const privada = group.tipo === 'privada';
  const role = viewerIsOwner ? ' · você é o dono' : viewerCanModerate && ' · você administra';
  put(
    head,
    html`
      <span class="avatar thing" aria-hidden="true">${signOf(group)}</span>
      <div class="grow">
        <p class="meta"><span class="label">${privada ? 'Privado com voz' : rotuloSala(group)}</span> <span class="dot ${online > 0 && 'on'}"></span><span id="sala-online-n">${online || 0}</span> online</p>
        <h1 class="name cut"><bdi>${group.name}</bdi></h1>
        <p class="meta cut">${nomeCidade(group.city)}${privada ? ` · ${group.members} membro(s)` : ' · sala aberta, só texto'}${role}</p>
        ${group.about && html`<p class="meta about"><bdi>${group.about}</bdi></p>`}
      </div>`,
  );
}

/** What somebody can do about their place in a private group. */
export const headAcoesPrivadas = ({ isMember, meuStatus }: GrupoDetalhe): Value =>
  isMember
    ? html`<button class="btn quiet small" data-do="leave">Sair do grupo</button>`
    : meuStatus === 'pedido'
      ? html`<p class="meta">Pedido de entrada aguardando aprovação</p>`
      : html`<button class="btn small" data-do="join">Pedir para entrar</button>`;

function drawActions(detail: GrupoDetalhe, voz: boolean) {
  const { group, isMember, viewerIsOwner, viewerCanModerate, pedidos } = detail;
  const place = part('grupo-acoes');
  place.hidden = false;
  put(
    place,
    group.tipo === 'publica'
      ? html`${panelButton('grupo-membros', 'Quem está na sala')}${!state.user && html`<button class="btn quiet small" data-do="account">Entrar com minha conta</button>`}`
      : html`
        ${!isMember && headAcoesPrivadas(detail)}
        ${voz && panelButton('grupo-voz', 'Sala de voz do grupo')}
        ${panelButton('grupo-encontros', 'Encontros do grupo')}
        ${panelButton('grupo-membros', 'Membros do grupo')}
        ${viewerCanModerate && panelButton('grupo-admin', 'Administração do grupo', pedidos.length)}
        ${viewerIsOwner && html`<button class="btn quiet small" data-do="voice" value="${voz ? '' : 'on'}">${voz ? 'Desativar sala de voz' : 'Ativar sala de voz'}</button>`}
        ${isMember && headAcoesPrivadas(detail)}`,
  );
}

const path = () => `/api/groups/${grupos.current?.group.id}`;

/** What the buttons of the page do; each change draws it anew. */
const deeds: Record<string, (button: HTMLButtonElement) => unknown> = {
  account: () => showSignInHint(),
  again: loadGrupoDetail,

  async join() {
    if (!state.user) return showSignInHint();
    const reply = await changeGroup<{ pendente?: boolean }>(`${path()}/join`, 'POST');
    if (!reply) return;
    salaAviso(reply.pendente ? 'Pedido enviado! O administrador do grupo precisa aprovar sua entrada.' : 'Você entrou no grupo.');
    await loadGrupoDetail();
  },

  async leave() {
    const desc = 'Para voltar, você precisa pedir ou receber um convite.';
    if (!(await confirmarAcao('Sair do grupo?', 'Sair do grupo', { desc, cancelar: 'Ficar' }))) return;
    if (!(await changeGroup(`${path()}/membros/${encodeURIComponent(state.user?.sub ?? '')}`, 'DELETE'))) return;
    salaAviso('Você saiu do grupo.');
    await navigateTo('/grupos');
  },

  async voice({ value }) {
    if (await changeGroup('/api/voz/grupo', 'POST', { grupo: grupos.current?.group.id, ativo: value === 'on' })) await loadGrupoDetail();
  },
};

part('view-grupo').addEventListener('click', async ({ target }) => {
  const button = (target as Element).closest('button');
  if (!button || button.disabled) return;
  const { remove, request } = button.dataset;
  const deed = deeds[button.dataset.do ?? ''];
  button.disabled = !!deed || !!remove || !!request;
  if (deed) await deed(button);
  else if (remove && (await changeGroup(`${path()}/membros/${encodeURIComponent(remove)}`, 'DELETE'))) await loadGrupoDetail();
  else if (request && (await changeGroup(`${path()}/pedidos/${encodeURIComponent(request)}/${button.value}`, 'POST')))
    await loadGrupoDetail();
  button.disabled = false;
});

part('grupo-admin').addEventListener('submit', async (event) => {
  event.preventDefault();
  const field = part('grupo-admin').querySelector('input');
  const ident = field?.value.trim();
  if (!field || !ident) return;
  const reply = await changeGroup<{ convidado?: string }>(`${path()}/convidar`, 'POST', { ident });
  if (!reply) return;
  field.value = '';
  salaAviso(`${reply.convidado} recebeu o convite.`);
  await loadGrupoDetail();
});
