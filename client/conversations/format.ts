import { avisoRapido } from '../shell/toast';

const dayOf = (time: number) => new Date(time).setHours(0, 0, 0, 0);
const HOUR = 3_600_000;

/** When a message was written or a call was made: the time today, "Ontem", else the day. */
export function fmtMsgTime(ts: number | null | undefined) {
  if (!ts) return '';
  const today = dayOf(Date.now());
  if (dayOf(ts) === today) return new Date(ts).toLocaleTimeString('pt-BR', { hour: '2-digit', minute: '2-digit' });
  if (dayOf(ts) === dayOf(today - 12 * HOUR)) return 'Ontem';
  return new Date(ts).toLocaleDateString('pt-BR', { day: '2-digit', month: '2-digit' });
}

/** What conversations have to say stays long enough to be read beside a message. */
export const prToast = (text: string) => avisoRapido(text, 3200);

/** The same for rooms. */
export const salaAviso = (text: string) => avisoRapido(text, 4200);
