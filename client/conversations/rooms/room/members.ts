import { must } from '../../../shell/dom/query';
import { redraw } from '../../../shell/dom/redraw';
import { html } from '../../../shell/html';
import { avatar, profileUrl } from '../../../shell/ui/avatar';
import type { Member, Participante } from '../records';
import { grupos } from '../state';
import { view } from './view';

const panel = must('#grupo-membros', view);

/** Lists a private group's members. An open room's panel is filled by the presence reply. */
export function renderGrupoMembros() {
  const { group, members = [], viewerCanModerate = false } = grupos.current ?? {};
  if (group?.tipo === 'publica') return redraw(panel, html`<h2>Quem está na sala</h2><p class="meta">Carregando quem está na sala…</p>`);
  const rows = members.map((member) => memberRow(member, viewerCanModerate));
  redraw(panel, html`<h2>Membros do grupo</h2>${rows.length ? rows : html`<p class="meta">Sem membros.</p>`}`);
}

const memberRow = ({ sub, name, picture, role }: Member, canModerate: boolean) => html`
  <div class="row decision">
    ${avatar(name, picture)}
    <a class="grow" href="${profileUrl(sub)}"><bdi class="name cut">${name}</bdi></a>
    ${(role === 'dono' || role === 'admin') && html`<span class="tag">${role}</span>`}
    ${canModerate && role !== 'dono' && html`<button class="btn quiet small" data-room-action="removeMember" data-sub="${sub}">Remover</button>`}
  </div>`;

/** Lists who is in an open room now. */
export function drawParticipants(participants: Participante[], ownKey: string) {
  const rows = participants.map(
    ({ pkey, nome, apelido, picture }) => html`
      <li class="row" ${pkey === ownKey && html`aria-current="true"`}>${avatar(nome, picture)}<span class="grow"><bdi class="name cut">${nome}</bdi></span>${Number(apelido) !== 0 && html` <span class="tag">visitante</span>`}</li>`,
  );
  redraw(panel, html`<h2>Quem está na sala</h2>${rows.length ? html`<ul>${rows}</ul>` : html`<p class="meta">Ninguém online agora.</p>`}`);
}
