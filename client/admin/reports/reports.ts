import './reports.css';
import { truncate } from '../../../common/text';
import { must } from '../../shell/dom/query';
import { redraw } from '../../shell/dom/redraw';
import { html, type Markup, type Value } from '../../shell/html';
import { pode } from '../frame/access';
import { onAction } from '../frame/actions';
import { dataHora } from '../frame/format';
import { nothing } from '../frame/pieces';
import { api } from '../frame/request';
import { confirmarAdmin, pedirValor } from '../frame/sheets';
import { onLoad, showDone } from '../frame/tabs';
import type { DenunciaDebate, DenunciaGrupo, DenunciaPost, Denuncias } from '../records';

const EXCERPT_LENGTH = 400;

/** Each list comes by itself, so a failure hides only its own. "None" is said only when both have been read. */
export async function carregarDenuncias() {
  const [posts, groups, debates] = await Promise.all([
    api<Denuncias<DenunciaPost>>('/api/admin/reports?status=pending').catch(() => null),
    api<Denuncias<DenunciaGrupo>>('/api/admin/group-reports?status=pending').catch(() => null),
    api<Denuncias<DenunciaDebate>>('/api/admin/debate-reports?status=pending').catch(() => null),
  ]);
  const lists = [
    section('Publicações', posts, postReport),
    section('Grupos', groups, groupReport),
    section('Debates', debates, debateReport),
  ];
  const none = [posts, groups, debates].every((list) => list?.total === 0);
  redraw(must('#reports-box'), none ? nothing('Nenhuma denúncia pendente. 🎉') : html`${lists}`);
  if (!posts || !groups || !debates) throw new Error('Não foi possível carregar as denúncias.');
}

const section = <Report>(title: string, list: Denuncias<Report> | null, draw: (report: Report) => Markup) =>
  !!list?.reports.length && html`<h2>${title} (${list.total})</h2>${list.reports.map(draw)}`;

interface Drawn {
  report: DenunciaPost | DenunciaGrupo | DenunciaDebate;
  who: Value;
  where: Value;
  said: string;
  ways: Value;
}

const reportCard = ({ report: { id, reason, created_at, reporter_name }, who, where, said, ways }: Drawn) => html`
  <article class="report" aria-label="Denúncia #${id}">
    <p class="meta">Denúncia #${id} · motivo: <b>${reason}</b> · ${dataHora(created_at)} · denunciado por <bdi>${reporter_name || '—'}</bdi></p>
    <p><b><bdi>${who || '—'}</bdi></b> <span class="meta">· ${where}</span></p>
    ${said && html`<p class="said">${truncate(said, EXCERPT_LENGTH)}</p>`}
    <p class="buttons">${ways}</p>
  </article>`;

const postReport = (report: DenunciaPost) =>
  reportCard({
    report,
    who: report.author_name || report.author_sub,
    // The list has its words alone, and what was reported may be a photo.
    where: html`${report.city} · <a class="link" href="/?post=${report.post_id}" target="_blank" rel="noopener">ver publicação</a>`,
    said: report.body,
    ways: html`
      ${pode('remover') && html`<button class="btn small quiet danger" data-remove-post="${report.post_id}" data-about="${report.id}">Remover post</button>`}
      ${pode('bloquear') && html`<button class="btn small quiet danger" data-report="${report.id}" data-action="block">Bloquear autor</button>`}
      <button class="btn small quiet" data-report="${report.id}" data-action="dismiss">Arquivar denúncia</button>`,
  });

const groupReport = (report: DenunciaGrupo) =>
  reportCard({
    report,
    who: report.target_nome || report.target_sub,
    where: `${report.target_sub ? '' : 'visitante · '}grupo #${report.group_id}`,
    said: report.message_body,
    ways: html`
      ${pode('bloquear') && html`<button class="btn small quiet danger" data-report-group="${report.id}" data-action="block" ${!report.target_sub && html`data-visitor`}>Bloquear alvo</button>`}
      <button class="btn small quiet" data-report-group="${report.id}" data-action="dismiss">Arquivar denúncia</button>`,
  });

const debateReport = (report: DenunciaDebate) =>
  reportCard({
    report,
    who: report.author_name,
    where: html`<a class="link" href="/debate?d=${encodeURIComponent(report.code)}" target="_blank" rel="noopener">ver debate</a>`,
    said: `${report.title} — ${report.side_a} vs ${report.side_b}`,
    ways: html`
      ${pode('remover') && report.status === 'live' && html`<button class="btn small quiet danger" data-report-debate="${report.id}" data-action="end">Encerrar debate</button>`}
      ${pode('bloquear') && html`<button class="btn small quiet danger" data-report-debate="${report.id}" data-action="block">Bloquear autor</button>`}
      <button class="btn small quiet" data-report-debate="${report.id}" data-action="dismiss">Arquivar denúncia</button>`,
  });

/** What becomes of somebody whom the staff block. */
export const BLOCK_HINT =
  'A pessoa sai da conta e some para os outros agora. Os pedidos, corridas e eventos dela são cancelados em 10 minutos, a não ser que você a desbloqueie antes.';
const VISITOR_HINT = 'O que a pessoa escreveu nas salas é apagado, e ela não escreve mais.';

const resolveBy =
  (calls: string, blocked: string) =>
  async (id: string, { dataset, textContent }: HTMLElement) => {
    const { action, visitor } = dataset;
    const hint = visitor === undefined ? BLOCK_HINT : VISITOR_HINT;
    if (action === 'block' && !(await confirmarAdmin(`${textContent}?`, 'Bloquear', hint))) return;
    await api(`/api/admin/${calls}/${id}/resolve`, { method: 'POST', body: { action } });
    await showDone(action === 'block' ? blocked : action === 'end' ? 'Debate encerrado e denúncia resolvida.' : 'Denúncia arquivada.');
  };

onAction('data-report', resolveBy('reports', 'Autor bloqueado e denúncia resolvida.'));
onAction('data-report-group', resolveBy('group-reports', 'Alvo bloqueado e denúncia resolvida.'));
onAction('data-report-debate', resolveBy('debate-reports', 'Autor bloqueado e denúncia resolvida.'));

/** Asks for the reason and removes a post; tells whether it is gone. It stays if a colleague has filed the report meanwhile. */
export async function removerPostAdmin(postId: number, denuncia?: number) {
  const desc = 'O que o post anuncia, como um produto ou um evento, sai junto. Motivo (fica registrado para a moderação):';
  const motivo = await pedirValor('Remover publicação', 'Fora das regras da comunidade', desc, 'Remover');
  if (motivo === null) return false;
  await api(`/api/posts/${postId}`, { method: 'DELETE', body: { motivo, denuncia } });
  return true;
}

onAction(
  'data-remove-post',
  async (id, { dataset }) => {
    if (await removerPostAdmin(Number(id), Number(dataset.about) || undefined)) await showDone('Publicação removida.');
  },
  'Não foi possível remover a publicação.',
);

onLoad('reports', carregarDenuncias);
