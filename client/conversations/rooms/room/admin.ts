import { fmtTime } from '../../../../common/dates';
import { showSignInHint } from '../../../shell/account/guest';
import { add, html, put } from '../../../shell/html';
import { api, failureText } from '../../../shell/request';
import { salaAviso } from '../../format';
import type { Candidate, Denuncia } from '../records';
import { grupos } from '../state';
import { part } from './view';

const card = part('grupo-admin');

const groupPath = () => `/api/groups/${grupos.current?.group.id}`;

/** Changes something in the group; whatever is refused is said, and gives nothing. */
export async function changeGroup<Reply = unknown>(path: string, method: string, body: object = {}) {
  try {
    const reply = await api<Reply>(path, { method, body: JSON.stringify(body) });
    if (!reply.unauthorized) return reply;
    void showSignInHint();
  } catch (error) {
    salaAviso(failureText(error));
  }
}

const who = ({ sub, name, username }: Candidate) =>
  html`<p class="grow"><b class="cut"><bdi>${name || sub}</bdi></b>${username && html` <span class="meta">@${username}</span>`}</p>`;

/** What only those see who run a private group: who wants to come in, who was invited, and what was reported. */
export function renderAdminGrupo() {
  const { viewerCanModerate, pedidos = [], convites = [] } = grupos.current ?? {};
  if (!viewerCanModerate) return card.replaceChildren();
  put(
    card,
    html`
      <h2>Administração do grupo</h2>
      <p class="meta">Quem entra aqui passa pelo seu aval. Convide pelo @usuário do perfil.</p>
      <form class="join"><div class="field"><input maxlength="120" placeholder="@usuario" aria-label="Quem você convida" autocomplete="off" autocapitalize="none"></div><button class="btn">Convidar</button></form>
      ${
        pedidos.length > 0 &&
        html`<h3>Pedidos de entrada</h3>${pedidos.map(
          (person) =>
            html`<div class="row">${who(person)}<button class="btn small" data-request="${person.sub}" value="aprovar">Aprovar</button><button class="btn quiet small" data-request="${person.sub}" value="recusar">Recusar</button></div>`,
        )}`
      }
      ${convites.length > 0 && html`<h3>Convidados aguardando</h3>${convites.map((person) => html`<div class="row">${who(person)}</div>`)}`}`,
  );
  void addReports();
}

async function addReports() {
  const place = card.lastElementChild;
  const reply = await api<{ denuncias?: Denuncia[] }>(`${groupPath()}/reports`).catch(() => null);
  if (!reply?.denuncias?.length || place !== card.lastElementChild) return; // drawn anew meanwhile
  add(
    card,
    html`<h3>Denúncias recebidas</h3>${reply.denuncias.map(
      ({ target_nome, target_sub, reason, created_at, message_body }) => html`
        <div class="report"><p><b><bdi>${target_nome || target_sub || 'mensagem'}</bdi></b> <span class="meta">· ${reason} · ${fmtTime(created_at)}</span></p>
        ${message_body && html`<p class="meta">“<bdi>${[...message_body].slice(0, 120).join('')}</bdi>”</p>`}</div>`,
    )}`,
  );
}
