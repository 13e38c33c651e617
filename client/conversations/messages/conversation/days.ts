import { formatDay, formatDayWithYear } from '../../../../common/dates';
import { daysFromToday } from '../../../shell/format';
import { element, html } from '../../../shell/html';
import { serverNow } from '../../../shell/net/clock';

/** The local calendar day of a time, for comparing. */
function prDiaChave(time: number) {
  const day = new Date(time);
  return `${day.getFullYear()}-${day.getMonth()}-${day.getDate()}`;
}

/** "Hoje", "Ontem", "18 de jul" or "18 de jul de 2025" */
export function dayLabel(time: number) {
  const days = daysFromToday(time);
  if (days === 0) return 'Hoje';
  if (days === -1) return 'Ontem';
  const format = new Date(time).getFullYear() === new Date(serverNow()).getFullYear() ? formatDay : formatDayWithYear;
  return format(time).replaceAll('.', '');
}

/** Puts a separator above the first message of each day. Correct ones are left alone: screen readers announce each change. */
export function prMarcarDias(box: HTMLElement) {
  let previousDay = '';
  for (const bubble of box.querySelectorAll<HTMLElement>('[data-at]')) {
    const time = Number(bubble.dataset.at);
    const day = prDiaChave(time);
    const label = day === previousDay ? undefined : dayLabel(time);
    const separator = bubble.previousElementSibling?.matches('.day') ? bubble.previousElementSibling : undefined;
    previousDay = day;
    if (separator?.textContent === label) continue;
    separator?.remove();
    if (label) bubble.before(element(html`<p class="day">${label}</p>`));
  }
}
