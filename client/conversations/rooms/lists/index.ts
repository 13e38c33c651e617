import { REGIOES, rotuloSala, signOf, TEMAS_SALA } from '../../../../common/rooms';
import { onCity } from '../../../shell/city';
import { $ } from '../../../shell/dom/query';
import { html, type Markup, put } from '../../../shell/html';
import { api } from '../../../shell/request';
import { state } from '../../../shell/state';
import { chatTrecho } from '../../chat/replies';
import { nomeCidade } from '../city-name';
import type { Convite, Group } from '../records';
import { grupos } from '../state';
import { startForm } from './create';
import view from './lists.html';
import '../../chat/panes.css';
import './lists.css';

put($('#view-grupos') as HTMLElement, view);
const part = (id: string) => $(`#${id}`) as HTMLElement;

const CHIP_TEMAS = { ...TEMAS_SALA, cidade: 'Cidades' };
const temas = Object.entries(CHIP_TEMAS).slice(1, -1); // neither the general one nor the default city's has a chip

startForm();
chips(part('sala-temas'), [['', 'Todas'], ...temas], (tema) => {
  grupos.tema = tema;
  return carregarSalas();
});
chips(part('grupo-scope'), [['', 'Brasil'], ...REGIOES.map((region): [string, string] => [region, region])], (region) => {
  grupos.region = region;
  return carregarGruposPrivados();
});
onCity(() => state.view === 'grupos' && carregarSalas());

/** Fills a row of chips of which one is chosen, the first to begin with. */
function chips(row: HTMLElement, choices: [value: string, label: string][], choose: (value: string) => unknown) {
  put(
    row,
    html`${choices.map(([value, label], i) => html`<button class="chip" value="${value}" aria-pressed="${i === 0}">${label}</button>`)}`,
  );
  row.addEventListener('click', ({ target }) => {
    const chosen = (target as Element).closest('button');
    if (!chosen) return;
    for (const chip of row.children) chip.ariaPressed = String(chip === chosen);
    void choose(chosen.value);
  });
}

/** Opens the lists of rooms and groups. */
export async function showGruposView() {
  await Promise.all([carregarSalas(), carregarGruposPrivados()]);
}

/** What was asked for last in each list: an older answer comes too late. */
const asked = { salas: 0, privados: 0 };

const listGroups = (query: Record<string, string>) =>
  api<{ groups?: Group[] }>(`/api/groups?${new URLSearchParams(query)}`).then(
    (reply) => reply.groups ?? [],
    () => [],
  );

const empty = (text: string) => html`<p class="empty">${text}</p>`;

export async function carregarSalas() {
  const mine = ++asked.salas;
  const { tema } = grupos;
  const found = await listGroups({ tipo: 'publica', city: state.city || 'todas', ...(tema && { tema }) });
  if (mine !== asked.salas) return;
  put(
    part('salas-list'),
    found.length ? html`${found.map(renderSalaCard)}` : empty('Nenhuma sala nesse tema ainda. Crie a primeira e chame a conversa.'),
  );
  markOpen();
}

const card = (group: Group, content: Markup) => html`
  <a class="row room-card" href="/grupos/${group.id}"><span class="avatar thing" aria-hidden="true">${signOf(group)}</span><span class="grow">${content}</span></a>`;

const countOf = (online: unknown) => (Number.isFinite(online) ? Number(online) : 0);

/** An open room: what it is about, who is there, and what was said last. */
export const renderSalaCard = (group: Group) =>
  card(
    group,
    html`
      <span class="label">${rotuloSala(group)}</span>
      <span class="name"><bdi>${group.name}</bdi></span>
      <span class="meta about">${group.about || 'Conversa aberta por texto.'}</span>
      <span class="meta"><span class="dot ${countOf(group.online) > 0 && 'on'}"></span>${countOf(group.online)} online · ${nomeCidade(group.city)}</span>
      <span class="meta cut last">${group.last_message ? `“${firstLetters(group.last_message, 70)}”` : 'Sala nova — comece a conversa'}</span>`,
  );

const firstLetters = (text: string, count: number) => [...chatTrecho(text, count)].slice(0, count).join('');

export async function carregarGruposPrivados() {
  const mine = ++asked.privados;
  const list = part('grupos-list');
  if (!state.user) {
    if (!document.body.classList.contains('guest')) return; // until the session has answered nobody counts as a guest
    put(list, empty('Entre na sua conta para ver seus grupos privados e convites.'));
    return part('grupo-convites').replaceChildren();
  }
  const { region } = grupos;
  const found = await listGroups({ tipo: 'privada', meus: '1', ...(region && { region }) });
  if (mine !== asked.privados) return;
  put(
    list,
    found.length
      ? html`${found.map(renderGrupoPrivadoCard)}`
      : empty('Você ainda não participa de nenhum grupo privado. Grupos com voz são criados por usuários com selo e entram por convite.'),
  );
  markOpen();
  void carregarConvites();
}

/** A private group of the person's own. */
export const renderGrupoPrivadoCard = (group: Group) =>
  card(
    group,
    html`
      <span class="label">Privado com voz</span>
      <span class="name"><bdi>${group.name}</bdi></span>
      ${group.about && html`<span class="meta about">${group.about}</span>`}
      <span class="meta">${countOf(group.online) > 0 && html`<span class="dot on"></span>`}${group.members} membro(s)${countOf(group.online) > 0 && ` · ${group.online} online`}</span>`,
  );

/** Marks the room that stands open beside the lists. */
export function markOpen() {
  const open = state.view === 'grupo' && location.pathname;
  for (const link of part('view-grupos').querySelectorAll('.room-card'))
    link.ariaCurrent = link.getAttribute('href') === open ? 'page' : null;
}

export async function carregarConvites() {
  const reply = await api<{ convites?: Convite[] }>('/api/groups/invites').catch(() => null);
  const invitations = reply?.convites ?? [];
  put(
    part('grupo-convites'),
    html`${
      invitations.length > 0 &&
      html`<section class="card"><h3>Convites de grupos privados</h3>${invitations.map(
        ({ id, group_name, invited_by_name }) => html`
          <div class="row"><p class="grow"><b><bdi>${group_name}</bdi></b> <span class="meta">· convite de <bdi>${invited_by_name || 'administrador'}</bdi></span></p>
          <button class="btn small" data-invitation="${id}" value="aceitar">Aceitar</button><button class="btn quiet small" data-invitation="${id}" value="recusar">Recusar</button></div>`,
      )}</section>`
    }`,
  );
}

part('grupo-convites').addEventListener('click', async ({ target }) => {
  const button = (target as Element).closest<HTMLButtonElement>('[data-invitation]');
  if (!button) return;
  const row = button.parentElement?.querySelectorAll('button') ?? [];
  for (const one of row) one.disabled = true;
  const path = `/api/groups/invites/${button.dataset.invitation}/${button.value}`;
  const reply = await api<{ ok?: boolean; group_id?: number }>(path, { method: 'POST', body: '{}' }).catch(() => null); // the row stays, to be tapped again
  for (const one of row) one.disabled = false;
  if (!reply?.ok) return;
  if (button.value === 'aceitar' && reply.group_id) location.assign(`/grupos/${reply.group_id}`);
  else await carregarGruposPrivados();
});
