import { formatDayAndClock } from '../../../common/dates';
import { html, put } from '../../shell/html';
import { post, RequestFailure } from '../../shell/request';
import { confirmarAcao } from '../../shell/sheet';
import type { TrAlvo, TrPublicacao } from '../records';
import { type Outcome, reportTrouble } from './publish';
import { inView, problem, shorten, TR, trStatus } from './state';

const TEXT_LENGTH = 140;

const WORDS: Record<string, string> = {
  agendada: 'Agendada',
  concluida: 'Publicada',
  parcial: 'Parcial',
  processando: 'Processando',
  incerto: 'Sem confirmação',
};

const TR_ROTULO: Record<string, string> = {
  pendente: 'Aguardando',
  publicando: 'Publicando',
  publicado: 'Publicado',
  falha: 'Falha',
  incerto: 'Sem confirmação',
};

const LOOKS: Record<string, string> = { publicado: 'success', falha: 'danger', incerto: 'warning' };

const target = ({ nome, status, erro }: TrAlvo) =>
  html`<span class="tag ${LOOKS[status]}"><span><bdi>${nome}</bdi>: ${TR_ROTULO[status] ?? status}${erro && ` — ${erro}`}</span></span>`;

const publication = ({ id, criadaEm, saiEm, status, texto, alvos }: TrPublicacao) => html`
  <article>
    <p class="head"><b class="name">${WORDS[status] ?? 'Falhou'}</b><time class="meta">${saiEm ? `sai em ${formatDayAndClock(saiEm)}` : formatDayAndClock(criadaEm)}</time></p>
    <p>${texto ? shorten(texto, TEXT_LENGTH) : '(mídia)'}</p>
    <p class="targets">${alvos.map(target)}</p>
    ${alvos.some((one) => one.status === 'falha' || one.status === 'incerto') && html`<button class="btn quiet small" data-reenviar="${id}">Reenviar falhas</button>`}
  </article>`;

export function trRenderHistorico() {
  const { publicacoes = [] } = TR.estado ?? {};
  put(
    inView('#tr-historico'),
    publicacoes.length ? html`${publicacoes.map(publication)}` : html`<p class="meta">Nada publicado ainda.</p>`,
  );
}

interface Doubt {
  precisaConfirmar?: boolean;
  incertos?: { nome: string }[];
}

/** Sends again what failed. What may have arrived is sent again only after a question. Gives whether something was tried. */
export async function trReenviar(id: string, confirmed = false): Promise<boolean> {
  try {
    const reply = await post<Outcome>(`/api/transposicao/publicacoes/${id}/reenviar`, confirmed ? { confirmarIncerto: true } : {});
    if (reply.nada) trStatus('ok', 'Nada para reenviar.');
    else if (!reportTrouble(reply.status)) trStatus('ok', 'Reenvio concluído.');
  } catch (error) {
    const { precisaConfirmar, incertos = [] }: Doubt = (error instanceof RequestFailure && error.data) || {};
    if (precisaConfirmar) {
      const desc = `${(error as Error).message} ${incertos.map(({ nome }) => nome).join(', ')}`;
      return (await confirmarAcao('Reenviar mesmo assim?', 'Reenviar', { desc })) && trReenviar(id, true);
    }
    trStatus('erro', problem(error, 'Falha no reenvio.'));
  }
  inView('#tr-msg').scrollIntoView({ block: 'center' }); // far above the button
  return true;
}
