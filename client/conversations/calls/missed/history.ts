import { $ } from '../../../shell/dom/query';
import { html } from '../../../shell/html';
import { latest } from '../../../shell/net/latest';
import { get } from '../../../shell/request';
import { icon } from '../../../shell/ui/icon';
import type { Chamada, EstadoChamada } from '../records';
import { drawFold } from './fold';
import { callBack, timeOf } from './pending';

const OUTCOMES: Record<EstadoChamada, string> = {
  encerrada: 'atendida',
  perdida: 'não atendida',
  recusada: 'recusada',
  ativa: 'em andamento',
  chamando: 'chamando',
};
const MAX_CALLS = 3;

const nextLoad = latest();
let shownConversation: number | null | undefined;

/** Shows the latest calls of a conversation in its strip, with a way to return those that were not answered. */
export async function prCarregarChamadas(convId: number | null | undefined) {
  const strip = $('#pr-chamadas');
  if (!strip) return;
  const signal = nextLoad();
  if (convId !== shownConversation) drawFold(strip);
  shownConversation = convId;
  const reply = convId ? await get<{ chamadas?: Chamada[] }>(`/api/voz/historico?conv=${convId}`, { signal }).catch(() => null) : null;
  if (signal.aborted) return;
  const calls = reply?.chamadas?.slice(0, MAX_CALLS) ?? [];
  const [newest] = calls;
  const alerting = calls.some(wasUnanswered);
  strip.classList.toggle('alerting', alerting);
  drawFold(
    strip,
    newest && {
      summary: html`<h2>${alerting ? 'Chamadas recentes' : 'Chamadas'}</h2><span class="meta cut">${outcomeOf(newest)} · ${timeOf(newest)}</span>`,
      body: html`<ul>${calls.map(historyItem)}</ul>`,
      action: wasUnanswered(newest) && returnButton(newest),
    },
  );
  strip.onclick = ({ target }) => {
    const call = calls.find(({ id }) => id === (target as Element).closest('button')?.value);
    if (call) callBack(call);
  };
}

const wasUnanswered = ({ estado }: Chamada) => estado === 'perdida' || estado === 'recusada';

const outcomeOf = ({ estado }: Chamada) => OUTCOMES[estado] ?? estado;

const returnButton = ({ id, outro_sub }: Chamada) => outro_sub && html`<button class="btn quiet small" value="${id}">Retornar</button>`;

function historyItem(call: Chamada) {
  const { enviada, outro_nome, atendida_em, fim_em } = call;
  const seconds = atendida_em && fim_em && Math.max(1, Math.round((fim_em - atendida_em) / 1000));
  return html`
    <li class="${wasUnanswered(call) && 'alerting'}">
      ${icon('phone', 'small')}
      <span class="grow">${enviada ? html`<b>Você ligou</b>` : html`<bdi>${outro_nome || 'Alguém'}</bdi>`} · ${outcomeOf(call)}${!!seconds && ` · ${seconds}s`} <small>${timeOf(call)}</small></span>
      ${wasUnanswered(call) && returnButton(call)}
    </li>`;
}
