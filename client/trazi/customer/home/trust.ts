import { must } from '../../../shell/dom/query';
import { get } from '../../../shell/request';
import type { TraziConfianca } from '../../records';
import { traziQuandoCurto } from '../schedule';
import { view } from './view';

const notice = must('#trazi-confianca', view);

/** Tells passengers who have let drivers down how they stand. All others read nothing. */
export async function traziCarregarConfianca() {
  const reply = await get<{ passageiro?: TraziConfianca }>('/api/trazi/confianca').catch(() => null);
  const text = reply?.passageiro ? standingText(reply.passageiro) : '';
  notice.textContent = text;
  notice.hidden = !text;
  notice.classList.toggle('danger', !!reply?.passageiro?.bloqueado);
}

function standingText({ bloqueado, bloqueadoAte, motivoBloqueio, nivel, pontos }: TraziConfianca) {
  if (bloqueado) {
    const reason = motivoBloqueio ? ` (${motivoBloqueio})` : '';
    const end = bloqueadoAte ? ` até ${traziQuandoCurto(bloqueadoAte)}` : '';
    return `Sua conta está temporariamente bloqueada${reason}${end}.`;
  }
  if (nivel !== 'atencao') return '';
  return `Atenção: ${pontos} ponto(s) por cancelamento/não comparecimento nos últimos 90 dias. Evite cancelar depois do aceite.`;
}
