import { must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { get, post, refusalText } from '../../shell/request';
import { openSheet } from '../../shell/sheet';
import { avisoRapido } from '../../shell/toast';
import { withBusyButton } from '../../shell/ui/busy-button';
import { qrCode } from '../../shell/ui/qr';
import type { Evento } from '../records';
import type { CheckinDoEvento } from './records';
import { checkinQuando } from './when';
import './checkin.css';

const QR_SIZE = 220;
const MAX_NAMES = 15;

/** The organiser's sheet: the code for the door, how many have confirmed, and the button that ends it. */
export async function abrirCheckinEvento(event: Pick<Evento, 'id' | 'title'>) {
  let reply: CheckinDoEvento;
  try {
    reply = await get<CheckinDoEvento>(`/api/events/${event.id}/checkin`);
  } catch (error) {
    return avisoRapido(refusalText(error, 'Não foi possível abrir o QR do check-in.'));
  }
  const sheet = openSheet(`Check-in · ${event.title || 'evento'}`, html`<div class="checkin-sheet"></div>`);
  const body = must('.checkin-sheet', sheet);

  function draw({ url, closed, total, pessoas }: CheckinDoEvento, justClosed = false) {
    put(
      body,
      html`
        ${
          closed
            ? html`<p class="notice">🔒 Check-in encerrado.</p>`
            : html`
              <p class="meta">Mostre este QR na porta. Quem escanear entra com a própria conta e confirma — o total vem do banco, não do aparelho.</p>
              <div class="code">${qrCode(url, QR_SIZE, 'QR do check-in')}</div>
              <a class="link address" href="${url}" target="_blank" rel="noopener">${url}</a>`
        }
        <p class="total"><b>${total}</b> ${total === 1 ? 'check-in' : 'check-ins'} ${justClosed ? 'ate agora · encerrado' : 'até agora'}</p>
        ${
          pessoas.length
            ? html`<ul>${pessoas.slice(0, MAX_NAMES).map(({ nome, quando }) => html`<li><bdi>${nome}</bdi> <span class="meta">${checkinQuando(quando)}</span></li>`)}</ul>`
            : html`<p class="meta">Ninguém fez check-in ainda.</p>`
        }
        ${!closed && html`<button type="button" class="btn danger wide">Encerrar check-in</button>`}`,
    );
    const button = body.querySelector<HTMLButtonElement>('button.danger');
    button?.addEventListener('click', () => close(button));
  }

  /** Asks in the browser's own dialog: a sheet would take the place of this one. */
  async function close(button: HTMLButtonElement) {
    if (!window.confirm('Encerrar o check-in deste evento? Quem ainda nao confirmou nao podera mais.')) return;
    await withBusyButton(
      button,
      async () => {
        const { total } = await post<Pick<CheckinDoEvento, 'total'>>(`/api/events/${event.id}/checkin/close`);
        draw({ ...reply, total, closed: true }, true);
      },
      (error) => avisoRapido(refusalText(error, 'Nao foi possivel encerrar.')),
    );
  }

  draw(reply);
}
