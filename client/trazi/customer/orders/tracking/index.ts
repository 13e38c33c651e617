import { formatClock } from '../../../../../common/dates';
import { garantirScript } from '../../../../shell/boot/modules';
import { must } from '../../../../shell/dom/query';
import { html, type Markup, put } from '../../../../shell/html';
import { serverNow } from '../../../../shell/net/clock';
import { poll } from '../../../../shell/net/poll';
import { get, isAbort, isUnauthorized, statusOf } from '../../../../shell/request';
import { navigateTo, type Route } from '../../../../shell/router';
import { sessionKnown } from '../../../../shell/session';
import { state } from '../../../../shell/state';
import type { TraziOrder, TraziOrderItem } from '../../../records';
import { followedOrder, followOrder, forgetOrder } from '../followed';
import { isFinal } from '../status';
import { initTraziPedidoControls, traziPedidoPerfilEntregador } from './actions';
import { traziPedidoDesenhar } from './map';
import { traziPedidoRender } from './panel';
import { orderPath, TRAZI_PEDIDO } from './state';
import { panel, part } from './view';

const POLL_MS = 3000;
const REQUEST_TIMEOUT_MS = 10_000;

const OPENING = html`<p class="loading" role="status">Abrindo seu pedido…</p>`;

const body = must('.order', panel);
/** An order picked from the history: it is shown even when it has long been over. */
let picked = '';

initTraziPedidoControls();

/** Opens the screen of an order from the history. */
export function openOrder(code: string) {
  picked = code;
  followOrder(code);
  return navigateTo('/pedido');
}

/**
 * Follows the order that the address names, or else one under way. Without any its place in the history goes to the home, so that
 * going back leads on.
 */
export async function initTraziPedidoTela({ params, signal }: Pick<Route, 'signal'> & Partial<Route>): Promise<unknown> {
  await sessionKnown;
  if (signal.aborted) return;
  const name = params?.order;
  const named = name && (await findOrder(({ id, code }) => [code, `${id}`].includes(name), signal));
  if (named) picked = named;
  const code = named || (followedOrder()?.code ?? (await findOrder(({ statusInterno }) => !isFinal(statusInterno), signal)));
  if (!code) return navigateTo('/trazi', false);
  void garantirScript('trazi'); // it tells whoever works for the service about new requests, here too
  traziPedidoIniciar(code, signal);
}

/** One of the person's own orders, maybe from another device. */
async function findOrder(isWanted: (order: TraziOrderItem) => boolean, signal: AbortSignal) {
  if (!state.user) return undefined;
  showInstead(OPENING);
  const { orders } = await get<{ orders: TraziOrderItem[] }>('/api/trazi/orders?mine=1', { signal });
  return orders.find(isWanted)?.code;
}

/** Draws an order now and every few seconds, until it has ended or the screen is left. */
function traziPedidoIniciar(code: string, signal: AbortSignal) {
  const wasHere = TRAZI_PEDIDO.code === code;
  if (!wasHere) showInstead(OPENING);
  const ended = new AbortController();

  async function traziPedidoAtualizar() {
    try {
      const { order } = await get<{ order?: TraziOrder }>(orderPath('track'), { signal, timeoutMs: REQUEST_TIMEOUT_MS });
      if (order) showOrder(order);
    } catch (error) {
      if (!isAbort(error)) showFailure(error);
    }
  }

  function showOrder(order: TraziOrder) {
    if (isFinal(order.statusInterno)) {
      ended.abort();
      forgetOrder(code);
      // Who confirmed it has seen it. A cancellation is news.
      if (order.statusInterno === 'confirmado' && body.hidden && code !== picked) return showAnother();
    }
    Object.assign(TRAZI_PEDIDO, { status: order.statusInterno, entregador: order.entregador });
    body.hidden = false;
    part('waiting').replaceChildren();
    part('offline').hidden = true;
    traziPedidoRender(order);
    void traziPedidoPerfilEntregador();
    void traziPedidoDesenhar(order);
  }

  /** The device remembered an order that is over, or somebody else's. A notice may have led here from one under way. */
  const showAnother = () => initTraziPedidoTela({ signal }).catch(() => (signal.aborted ? undefined : navigateTo('/trazi', false)));

  function showFailure(error: unknown) {
    const status = statusOf(error);
    if (status === 404 || status === 410) {
      ended.abort();
      forgetOrder(code);
      if (body.hidden) return showAnother();
      part('offline').hidden = false;
      part('offline').textContent = 'Não encontramos mais este pedido. Se ainda espera por ele, fale com a loja.';
    } else if (isUnauthorized(error)) {
      ended.abort();
      showInstead(
        html`<div class="empty"><p>Entre na Voralê para acompanhar seu pedido.</p><a class="btn" href="/entrar">Entrar</a></div>`,
      );
    } else if (body.hidden) {
      showInstead(html`<p class="loading" role="status">Sem conexão agora. Tentando de novo…</p>`);
    } else if (part('offline').hidden) {
      part('offline').hidden = false;
      part('offline').textContent = `Sem conexão: seu pedido como estava às ${formatClock(serverNow())}. Tentando de novo…`;
    }
  }

  Object.assign(TRAZI_PEDIDO, { code, status: undefined, entregador: undefined });
  const pollNow = poll(traziPedidoAtualizar, { everyMs: POLL_MS, signal: AbortSignal.any([signal, ended.signal]) });
  TRAZI_PEDIDO.refresh = () => (ended.signal.aborted ? traziPedidoAtualizar() : pollNow());
}

/** Shows something in place of the order. */
function showInstead(content: Markup) {
  body.hidden = true;
  put(part('waiting'), content);
}
