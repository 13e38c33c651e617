import { ligarVoz } from '../../../../conversations';
import { must } from '../../../../shell/dom/query';
import { html, put } from '../../../../shell/html';
import { postSurely } from '../../../../shell/net/reachable';
import { rememberPlace } from '../../../../shell/place';
import { asOneWish, get, isUnauthorized, post, refusalText, showError } from '../../../../shell/request';
import { confirmarAcao } from '../../../../shell/sheet';
import { withBusyButton } from '../../../../shell/ui/busy-button';
import { icon } from '../../../../shell/ui/icon';
import type { PerfilDoPedido } from '../../../records';
import { takeStep } from '../../../step';
import { isFinal } from '../status';
import { expandCourier, lightStars, showMessage } from './panel';
import { orderPath, TRAZI_PEDIDO } from './state';
import { part, view } from './view';

const STARS = [1, 2, 3, 4, 5];

/** Wires what people do with the order on screen. */
export function initTraziPedidoControls() {
  put(
    part('rate-stars'),
    html`${STARS.map((nota) => html`<button class="icon-btn" data-nota="${nota}" aria-label="${nota} estrela${nota > 1 && 's'}">${icon('star')}</button>`)}`,
  );
  must('#courier-card > button', view).addEventListener('click', ({ currentTarget }) =>
    expandCourier((currentTarget as HTMLElement).ariaExpanded !== 'true'),
  );
  onTap('btn-msg', (button) => {
    if (!TRAZI_PEDIDO.entregador) return showMessage('O Devu Vave com o entregador abre quando ele aceitar seu pedido.');
    return openChat(button, 'entregador', 'Não foi possível abrir o Devu Vave agora.');
  });
  onTap('btn-store', (button) => openChat(button, 'comercio', 'Não foi possível falar com o comércio agora.'));
  onTap('btn-call', async () => {
    const { entregador } = TRAZI_PEDIDO;
    if (!entregador) return showMessage('A ligação fica disponível quando o entregador aceitar.');
    const started = await ligarVoz(entregador.sub, entregador.name || 'Entregador', entregador.picture);
    if (!started) showMessage('A ligação não pôde ser iniciada agora.');
  });
  onTap('btn-confirm', (button) => change(button, 'confirmar', {}, 'Você confirmou a entrega.', 'Não foi possível confirmar.'));
  onTap('btn-cancel', async (button) => {
    const question = { desc: 'O entregador é avisado e o pedido encerra.' };
    if (!(await confirmarAcao('Cancelar pedido?', 'Cancelar o pedido', question))) return;
    const body = { motivo: 'Cancelado pelo cliente' };
    await change(button, 'cancel', body, 'Seu pedido foi cancelado.', 'Não foi possível cancelar.');
  });
  part('rate-stars').addEventListener('click', ({ target }) => {
    const star = (target as Element).closest<HTMLElement>('[data-nota]');
    if (star) void rate(Number(star.dataset.nota));
  });
}

const onTap = (name: string, handle: (button: HTMLButtonElement) => unknown) =>
  part<HTMLButtonElement>(name).addEventListener('click', ({ currentTarget }) => handle(currentTarget as HTMLButtonElement));

const reportTo = (otherwise: string) => (error: unknown) =>
  isUnauthorized(error) ? showError(error) : showMessage(refusalText(error, otherwise), 'danger');

/** Changes the order and shows it anew. What the server refused leaves it as it was. */
const change = (button: HTMLButtonElement, action: string, body: object, done: string, failure: string) =>
  withBusyButton(
    button,
    async () => {
      const refresh = () => TRAZI_PEDIDO.refresh?.();
      await takeStep(orderPath(action), body, { done, refresh, isTaken: () => !!TRAZI_PEDIDO.status && isFinal(TRAZI_PEDIDO.status) });
      await refresh();
    },
    reportTo(failure),
  );

const openChat = (button: HTMLButtonElement, com: 'entregador' | 'comercio', failure: string) =>
  withBusyButton(
    button,
    async () => {
      const place = rememberPlace();
      const { convId } = await post<{ convId: number }>(orderPath('chat'), { com });
      await place.goOn(`/devu-vave/${convId}`, 'A conversa sobre o pedido está pronta.');
    },
    reportTo(failure),
  );

async function rate(nota: number) {
  const box = part<HTMLFieldSetElement>('rate');
  box.disabled = true;
  box.ariaBusy = 'true';
  lightStars(nota);
  try {
    await asOneWish(box, () => postSurely(orderPath('rate'), { nota }));
  } catch (error) {
    box.disabled = false;
    lightStars(0);
    reportTo('Não foi possível avaliar.')(error);
  }
  box.ariaBusy = null;
  await TRAZI_PEDIDO.refresh?.();
}

/** For which order and courier the profile stands there. */
let profileOf = '';

/** Says in one line who brings the order. */
export async function traziPedidoPerfilEntregador() {
  const { code, entregador } = TRAZI_PEDIDO;
  const line = must('#courier-perfil', view);
  const key = `${code}:${entregador?.sub}`;
  if (!code || !entregador || key === profileOf) return;
  profileOf = key;
  const reply = await get<{ perfil?: PerfilDoPedido }>(orderPath('perfil?alvo=entregador')).catch(() => null);
  if (profileOf !== key) return;
  if (!reply?.perfil) profileOf = ''; // the next drawing asks again
  line.hidden = !reply?.perfil;
  if (!reply?.perfil) return;
  const { nome, verificado, entregas, nota, cidade, dica = '' } = reply.perfil;
  const facts = [verificado && 'verificado', entregas && `${entregas} entrega(s)`, nota && `★ ${nota.toFixed(1)}`, cidade];
  put(line, html`<b><bdi>${nome}</bdi></b>${facts.filter(Boolean).map((fact) => ` · ${fact}`)}`); // a name could state facts, too
  line.title = dica;
}
