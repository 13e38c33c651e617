import { formatClock, formatDate, formatDayMonth, needsYear } from '../../../common/dates';
import { MINUTE_MS } from '../../../common/time';
import { daysFromToday } from '../../shell/format';
import { serverNow } from '../../shell/net/clock';

/** When something begins: "hoje, 19:00", "amanhã, 19:00" or "18/07, 19:00", with the year where it is some months away. Nothing for what is no time. */
export function descubraQuando(time: unknown) {
  const ts = Number(time) || 0;
  if (Number.isNaN(new Date(ts).getTime())) return '';
  const day = ['hoje', 'amanhã'][daysFromToday(ts)] ?? (needsYear(ts) ? formatDate : formatDayMonth)(ts);
  return `${day}, ${formatClock(ts)}`;
}

/** The same for an event, which may have no date yet. */
export const eventStart = (startsAt: number) => (startsAt > 0 ? descubraQuando(startsAt) : '');

/** How long ago something was published. */
export function descubraDesde(time: number) {
  const minutes = Math.max(0, Math.round((serverNow() - time) / MINUTE_MS));
  if (minutes < 1) return 'agora';
  if (minutes < 60) return `há ${minutes} min`;
  const hours = Math.round(minutes / 60);
  return hours < 24 ? `há ${hours} h` : `há ${Math.round(hours / 24)} d`;
}
