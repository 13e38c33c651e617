import { $ } from '../../../shell/dom/query';
import { html, put } from '../../../shell/html';
import type { Participante } from '../records';
import { grupos } from '../state';
import { part } from './view';

const list = part('grupo-membros');

/** How many people have the room open. */
export function drawOnline(online: number | undefined) {
  const count = $('#sala-online-n');
  if (!count) return;
  count.textContent = String(online || 0);
  count.previousElementSibling?.classList.toggle('on', !!online);
}

/** Who is in an open room now. */
export function drawPeople(people: Participante[], me: string | undefined) {
  const content = people.length
    ? people.map(
        ({ pkey, nome, apelido }) => html`
          <li class="chip" ${pkey === me && html`aria-current="true"`}><bdi>${nome}</bdi>${Number(apelido) !== 0 && html` <span class="tag">visitante</span>`}</li>`,
      )
    : html`<li class="meta">Ninguém online agora.</li>`;
  put(list, html`<h2>Quem está na sala</h2><ul class="present">${content}</ul>`);
}

const ROLES: Partial<Record<string, string>> = { dono: 'dono', admin: 'admin' };

/** Who belongs to a private group; an open room tells who is there as soon as it knows. */
export function renderGrupoMembros() {
  const { group, members, viewerCanModerate } = grupos.current ?? {};
  if (group?.tipo === 'publica') return put(list, html`<h2>Quem está na sala</h2><p class="meta">Carregando quem está na sala…</p>`);
  put(
    list,
    html`<h2>Membros do grupo</h2>${
      members?.length
        ? members.map(
            ({ sub, name, role }) => html`
              <div class="row"><a class="grow" href="/perfil?u=${encodeURIComponent(sub)}"><bdi class="name cut">${name}</bdi></a>
              ${ROLES[role] && html`<span class="tag">${ROLES[role]}</span>`}
              ${viewerCanModerate && role !== 'dono' && html`<button class="btn quiet small" data-remove="${sub}">Remover</button>`}</div>`,
          )
        : html`<p class="meta">Sem membros.</p>`
    }`,
  );
}
