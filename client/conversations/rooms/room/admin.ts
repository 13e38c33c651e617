import { quoted } from '../../../../common/text';
import { must } from '../../../shell/dom/query';
import { redraw } from '../../../shell/dom/redraw';
import { fmtTime } from '../../../shell/format';
import { html, put } from '../../../shell/html';
import { latest } from '../../../shell/net/latest';
import { get, post } from '../../../shell/request';
import { onSubmit } from '../../../shell/ui/submit';
import { salaAviso } from '../../toasts';
import { showRoomError } from '../errors';
import type { Candidate, Denuncia } from '../records';
import { groupPath, grupos } from '../state';
import { view } from './view';

const panel = must('#grupo-admin', view);
const reports = must('#grupo-denuncias', panel);
const nextReportsRequest = latest();

/** Wires the form that invites somebody; `onInvited` reloads the page. */
export function initInviteForm(onInvited: () => Promise<unknown>) {
  const field = must<HTMLInputElement>('form input', panel);
  async function invite() {
    if (!field.value.trim()) return;
    const { convidado } = await post<{ convidado: string }>(`${groupPath()}/convidar`, { ident: field.value.trim() });
    field.value = '';
    salaAviso(`${convidado} recebeu o convite.`);
    await onInvited();
  }
  onSubmit(must('form', panel), invite, showRoomError);
}

/** For a group's moderators: requests to join, unanswered invitations and reports. */
export function renderAdminGrupo() {
  const { viewerCanModerate, pedidos = [], convites = [] } = grupos.current ?? {};
  redraw(
    must('#grupo-pedidos', panel),
    html`${pedidos.length > 0 && html`<h3>Pedidos de entrada</h3>${pedidos.map(requestRow)}`}${
      convites.length > 0 && html`<h3>Convidados aguardando</h3>${convites.map(invitationRow)}`
    }`,
  );
  reports.replaceChildren();
  if (viewerCanModerate) void loadReports();
}

const candidateName = ({ sub, name, username }: Candidate) =>
  html`<p class="grow"><b class="cut"><bdi>${name || sub}</bdi></b>${username && html` <span class="meta cut">@${username}</span>`}</p>`;

const requestRow = (person: Candidate) => html`
  <div class="row decision">
    ${candidateName(person)}
    <span class="actions">
      <button class="btn small" data-room-action="answerRequest" data-sub="${person.sub}" value="aprovar">Aprovar</button>
      <button class="btn quiet small" data-room-action="answerRequest" data-sub="${person.sub}" value="recusar">Recusar</button>
    </span>
  </div>`;

const invitationRow = (person: Candidate) => html`
  <div class="row decision">
    ${candidateName(person)}
    <button class="btn quiet small" data-room-action="answerRequest" data-sub="${person.sub}" value="recusar">Cancelar convite</button>
  </div>`;

async function loadReports() {
  const signal = nextReportsRequest(grupos.signal);
  const reply = await get<{ denuncias: Denuncia[]; total: number }>(`${groupPath()}/reports`, { signal }).catch(() => null);
  if (!reply?.denuncias.length) return;
  const { denuncias, total } = reply;
  const more = denuncias.length < total && html`<p class="meta">As ${denuncias.length} mais recentes de ${total}.</p>`;
  put(reports, html`<h3>Denúncias recebidas</h3>${more}${denuncias.map(reportRow)}`);
}

const reportRow = ({ target_nome, target_sub, reason, created_at, message_body }: Denuncia) => html`
  <div class="report">
    <p><b><bdi>${target_nome || target_sub || 'mensagem'}</bdi></b> <span class="meta">· ${reason} · ${fmtTime(created_at)}</span></p>
    ${message_body && html`<p class="meta"><bdi>${quoted(message_body, 120)}</bdi></p>`}
  </div>`;
