import { needsYear } from '../../../common/dates';
import { copyText } from '../../shell/device/share';
import { put } from '../../shell/html';
import { post, RequestFailure } from '../../shell/request';
import { avisoRapido } from '../../shell/toast';
import { qrCode } from '../../shell/ui/qr';

/** What people read about a ticket, and the class that colours it. */
export const TICKET_STATUS_UI = {
  issued: { rotulo: 'Válido', classe: 'tk-ok' },
  used: { rotulo: 'Utilizado', classe: 'tk-usado' },
  cancelled: { rotulo: 'Cancelado', classe: 'tk-fora' },
  refunded: { rotulo: 'Reembolsado', classe: 'tk-fora' },
};

const dayAndClock = { weekday: 'short', day: '2-digit', month: 'short', hour: '2-digit', minute: '2-digit' } as const;
const withYear = { dateStyle: 'short', timeStyle: 'short' } as const;

/** "sáb., 18 de jul., 19:05", with the year where it is some months away, or "18/07/2026, 19:05"; empty for no time. */
export function tkQuando(ts: unknown, comAno = false) {
  const time = new Date(Number(ts));
  if (!(Number(ts) > 0) || Number.isNaN(time.getTime())) return '';
  return time.toLocaleString('pt-BR', comAno ? withYear : { ...dayAndClock, ...(needsYear(time.getTime()) && { year: 'numeric' }) });
}

/** An answer of the server, also a refusal; status 0 where there was none. */
export interface TicketReply<Data> {
  status: number;
  data: Partial<Data> & { error?: string };
}

/**
 * Sends JSON and never fails: the status says what became of it. An answer without JSON is not ours (the sign-in page of a
 * Wi-Fi comes with status 200, too) and counts as none.
 */
export async function tkPost<Data>(path: string, corpo: object = {}, options: Parameters<typeof post>[2] = {}): Promise<TicketReply<Data>> {
  try {
    const data = await post<TicketReply<Data>['data'] | null>(path, corpo, options);
    if (data) return { status: 200, data };
  } catch (error) {
    if (error instanceof RequestFailure && error.data) return { status: error.status, data: error.data as TicketReply<Data>['data'] };
  }
  return { status: 0, data: { error: 'Sem conexão.' } as TicketReply<Data>['data'] };
}

/** Copies a text; where the browser refuses, the toast shows it to be copied by hand. */
export async function tkCopiar(texto: string, aviso = 'Link copiado.') {
  if (!texto) return;
  if (await copyText(texto)) avisoRapido(aviso);
  else avisoRapido(texto, 10_000);
}

/** Draws the code that the door reads, or writes it out where it cannot be drawn. */
export function tkDesenharQr(box: HTMLElement, texto: string) {
  try {
    put(box, qrCode(texto, 200, 'QR Code do ingresso'));
  } catch {
    box.textContent = texto;
  }
}
