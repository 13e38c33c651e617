import { formatClock, formatDayMonth } from '../../common/dates';
import { daysFromToday } from '../shell/format';

/** When a message was written or a call was made: the time today, "Ontem", else the day. */
export function fmtMsgTime(time: number | null | undefined) {
  if (!time) return '';
  const days = daysFromToday(time);
  return days === 0 ? formatClock(time) : days === -1 ? 'Ontem' : formatDayMonth(time);
}

/** The number on a badge, which has room for two digits. */
export const formatBadgeCount = (count: number) => (count > 99 ? '99+' : String(count));
