import { plural } from '../../../../common/text';
import { html, type Markup } from '../../../shell/html';
import { failureText, get } from '../../../shell/request';
import { linkWhatsApp } from '../../../shell/ui/phone-links';
import { orderPath } from '../../paths';
import type { PerfilDoPedido } from '../../records';

/** What stands under an order about who placed it, by the order's code. It outlives the redrawing of a panel. */
const boxes = new Map<string, { content: Markup; failed?: boolean }>();

export const profileBox = (code: string) => {
  const box = boxes.get(code);
  return html`<div class="profile-box" aria-live="polite">${box?.content}</div>`;
};

function profile({ nestaRede, pedidos, pedidosRecebidos, telefone, dica }: PerfilDoPedido) {
  const facts = [
    nestaRede && `Na rede desde ${nestaRede}`,
    pedidos && `${plural(pedidos, 'pedido', 'pedidos')} no Trazi`,
    pedidosRecebidos && plural(pedidosRecebidos, 'recebido', 'recebidos'),
  ].filter(Boolean);
  return html`
    <p>${facts.join(' · ') || 'Cliente do Trazi'}</p>
    ${dica && html`<p class="meta">${dica}</p>`}
    ${telefone && html`<a class="btn quiet" href="${linkWhatsApp(telefone)}" target="_blank" rel="noopener">WhatsApp ${telefone}</a>`}`;
}

/** Opens or closes the short profile of an order's customer. `redraw` draws the panel with it. */
export async function mostrarPerfilDoPedido(code: string, redraw: () => unknown) {
  const box = boxes.get(code);
  if (box && !box.failed) {
    boxes.delete(code);
    return redraw();
  }
  const loading = { content: html`<p class="meta">Carregando perfil…</p>` };
  boxes.set(code, loading);
  redraw();
  const loaded = await get<{ perfil: PerfilDoPedido }>(orderPath(code, 'perfil?alvo=cliente')).then(
    ({ perfil }) => ({ content: profile(perfil) }),
    (error) => ({ content: html`<p>${failureText(error)}</p>`, failed: true }),
  );
  if (boxes.get(code) === loading) boxes.set(code, loaded); // else it was closed meanwhile
  redraw();
}
