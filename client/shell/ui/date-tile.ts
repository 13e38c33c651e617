import { daysFromToday } from '../format';
import { html } from '../html';
import { icon } from './icon';

const month = new Intl.DateTimeFormat('pt-BR', { month: 'short' });

/** The day of an event as on a tear-off calendar; for an event without a date, the calendar alone. */
export const dateTile = (startsAt: number) =>
  startsAt
    ? html`<span class="date" aria-hidden="true"><b>${new Date(startsAt).getDate()}</b>${daysFromToday(startsAt) === 0 ? 'hoje' : month.format(startsAt).replace('.', '')}</span>`
    : html`<span class="date" aria-hidden="true">${icon('calendar-days')}</span>`;
