import { MINUTE_MS } from '../../../common/time';
import { poll } from '../../shell/net/poll';
import { get } from '../../shell/request';
import { state } from '../../shell/state';
import { announce } from '../../shell/toast';
import type { PainelEntregador, PainelParceiro, TraziMe, TraziMotorista } from '../records';

type Canal = 'motorista' | 'entregador' | 'parceiro';

const NEW_WORK: Record<Canal, string> = { motorista: 'Nova corrida', entregador: 'Nova entrega', parceiro: 'Novo pedido' };

/** The codes that each channel has shown since the page was loaded. It only grows: a service that comes back is not new. */
const avisos: Partial<Record<Canal, Set<string>>> = {};

/** The views in which somebody who drives, delivers or sells hears of new work. */
const TELAS_TRAZI = ['trazi', 'corrida', 'pedido', 'pedidos', 'motorista', 'parceiro'];
const CHECK_MS = 15_000;
const ROLES_MS = 2 * MINUTE_MS;
const FIRST_CHECK_MS = 1200;

/**
 * Rings once when a list holds a service that was not there before. What is there at the first look is silent; give that
 * look also when it finds nothing, or the first job would pass for an old one. A list that could not be read is no list.
 */
export function alertarNovosServicos(services: { code: string }[] | undefined, canal: Canal) {
  if (!services) return;
  const codes = services.map(({ code }) => code);
  const seen = avisos[canal];
  avisos[canal] = new Set([...(seen ?? []), ...codes]);
  if (!seen || codes.every((code) => seen.has(code))) return;
  void tocarAlertaServico();
  announce(NEW_WORK[canal]);
}

export async function tocarAlertaServico() {
  const { som } = await import('../../conversations');
  som('servico');
}

/** Who drives, delivers or sells as the server last said, and when. It hardly ever changes. */
let me: TraziMe = { logado: false, parceiro: null };
let askedAt = 0;

/** Looks for new work while somebody is elsewhere in the ride service. A panel on screen looks for itself. */
async function verificarServicosGlobais() {
  if (!TELAS_TRAZI.includes(state.view) || !state.user) return;
  if (Date.now() > askedAt + ROLES_MS) {
    me = await get<TraziMe>('/api/trazi/me');
    askedAt = Date.now();
  }
  const { papel, parceiro } = me;
  if (papel === 'motorista' && parceiro?.papel !== 'entregador' && state.view !== 'motorista')
    alertarNovosServicos((await get<TraziMotorista>('/api/trazi/driver/panel')).disponiveis, 'motorista');
  if (!parceiro || parceiro.papel === 'motorista' || state.view === 'parceiro') return;
  if (parceiro.papel === 'entregador')
    alertarNovosServicos((await get<PainelEntregador>('/api/trazi/courier/panel')).disponiveis, 'entregador');
  else
    alertarNovosServicos(
      (await get<PainelParceiro>('/api/trazi/partner/panel')).pedidos?.filter(({ status }) => status === 'novo'),
      'parceiro',
    );
}

/** Runs as long as the page, also while its tab is hidden: whoever waits for work does something else meanwhile. */
export const startServiceChecks = () =>
  window.setTimeout(() => poll(verificarServicosGlobais, { everyMs: CHECK_MS, whileHidden: true }), FIRST_CHECK_MS);
