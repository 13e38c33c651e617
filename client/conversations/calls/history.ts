import { $ } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { api } from '../../shell/request';
import { icon } from '../../shell/ui/icon';
import { fmtMsgTime } from '../format';
import { callBack } from './pending';
import type { Chamada, EstadoChamada } from './records';

const OUTCOMES: Record<EstadoChamada, string> = {
  encerrada: 'atendida',
  perdida: 'não atendida',
  recusada: 'recusada',
  ativa: 'em andamento',
  chamando: 'chamando',
};
const SHOWN = 3;

let asked = 0;

/** Shows the last calls of a conversation in its strip; whoever answered none is offered to call back. */
export async function prCarregarChamadas(conversation: number | null | undefined) {
  const strip = $('#pr-chamadas');
  if (!strip) return;
  const mine = ++asked;
  const reply = conversation ? await api<{ chamadas?: Chamada[] }>(`/api/voz/historico?conv=${conversation}`).catch(() => null) : null;
  if (mine !== asked) return;
  const calls = reply?.chamadas?.slice(0, SHOWN) ?? [];
  const alerting = calls.some(cameToNothing);
  strip.hidden = !calls.length;
  strip.classList.toggle('alerting', alerting);
  put(strip, html`${calls.length > 0 && html`<h2>${alerting ? 'Chamadas recentes' : 'Chamadas'}</h2><ul>${calls.map(historyItem)}</ul>`}`);
  for (const button of strip.querySelectorAll('button'))
    button.addEventListener('click', () => {
      const call = calls.find(({ id }) => id === button.dataset.call);
      if (call) callBack(call);
    });
}

const cameToNothing = ({ estado }: Chamada) => estado === 'perdida' || estado === 'recusada';

function historyItem(call: Chamada) {
  const { id, estado, enviada, outro_sub, outro_nome, atendida_em, fim_em, criada_em } = call;
  const seconds = atendida_em && fim_em && Math.max(1, Math.round((fim_em - atendida_em) / 1000));
  return html`
    <li class="${cameToNothing(call) && 'alerting'}">
      ${icon('phone', 'small')}
      <span class="grow">${enviada ? html`<b>Você ligou</b>` : html`<bdi>${outro_nome || 'Alguém'}</bdi>`} · ${OUTCOMES[estado] ?? estado}${seconds && ` · ${seconds}s`} <small>${fmtMsgTime(fim_em || criada_em)}</small></span>
      ${cameToNothing(call) && outro_sub && html`<button class="btn quiet small" data-call="${id}">Retornar</button>`}
    </li>`;
}
