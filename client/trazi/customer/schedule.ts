import { dateTimeValue as traziInputHora } from '../../../common/dates';
import { DAY_MS, MINUTE_MS } from '../../../common/time';
import { serverNow } from '../../shell/net/clock';
import { INVALID_TIME } from '../../shell/ui/typed-field';
import { traziId } from './text';

/** How far ahead a ride or a delivery can be booked. */
const TRAZI_AGENDA_MIN_MS = 35 * MINUTE_MS;
const TRAZI_AGENDA_MAX_MS = 30 * DAY_MS;

const CLOCK = { day: '2-digit', month: '2-digit', hour: '2-digit', minute: '2-digit' } as const;
const format = (time: number | null | undefined, options: Intl.DateTimeFormatOptions) =>
  time ? new Date(time).toLocaleString('pt-BR', options) : '';

/** "sáb., 18/07, 19:05" */
export const traziQuandoLongo = (time: number | null | undefined) => format(time, { weekday: 'short', ...CLOCK });

/** What a field for the time says: `ts` null where it is empty, for now; `erro` where nothing can be booked for then. */
export function traziLerAgendamento(id: string): { ts: number | null; erro?: undefined } | { ts?: undefined; erro: string } {
  const field = traziId<HTMLInputElement>(id);
  // A half-typed time leaves the field's value empty, and must not become a ride at once.
  if (!field?.value && !field?.validity.badInput) return { ts: null };
  const ts = new Date(field.value).getTime();
  if (Number.isNaN(ts)) return { erro: INVALID_TIME };
  const ahead = ts - serverNow();
  if (ahead < TRAZI_AGENDA_MIN_MS) return { erro: 'Para agendar, escolha um horário com pelo menos 35 minutos de antecedência.' };
  if (ahead > TRAZI_AGENDA_MAX_MS) return { erro: 'Só dá para agendar até 30 dias à frente.' };
  return { ts };
}

/** Lets a field offer only times that can be booked, and empties it where its own has passed. */
export function traziPrepararAgenda(id: string) {
  const field = traziId<HTMLInputElement>(id);
  if (!field) return;
  // The field holds whole minutes: rounded down, its own earliest choice would be refused.
  field.min = traziInputHora(serverNow() + TRAZI_AGENDA_MIN_MS + MINUTE_MS - 1);
  if (field.value && field.value < field.min) field.value = '';
}
