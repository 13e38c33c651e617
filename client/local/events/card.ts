import { formatClock, formatDay, formatDayAndClock, formatDayWithYear, needsYear } from '../../../common/dates';
import { EVENT_KIND_LABEL, type EventKind } from '../../../common/events';
import { joined, plural } from '../../../common/text';
import { cityOf } from '../../shell/city';
import { textoRico } from '../../shell/format';
import { html } from '../../shell/html';
import { serverNow } from '../../shell/net/clock';
import { state } from '../../shell/state';
import { ICO_BOOST } from '../../shell/ui/boost';
import { dateTile } from '../../shell/ui/date-tile';
import { icon } from '../../shell/ui/icon';
import { isInReach } from '../../trazi';
import type { Evento } from '../records';
import { isOver, rideUrl } from './ride';

/** "18 de jul., 19:05"; empty for an event without a date. */
export const eventDate = ({ starts_at }: Pick<Evento, 'starts_at'>) => (starts_at ? formatDayAndClock(starts_at) : '');

const KIND_ICONS: Record<Exclude<EventKind, 'outro'>, string> = {
  festa: 'sparkles',
  show: 'music',
  feira: 'store',
  esporte: 'bike',
  cultura: 'palette',
};

const weekday = new Intl.DateTimeFormat('pt-BR', { weekday: 'long' });

/** Beside the tile with the day stands only what that does not show. */
const dayAndClock = (time: number) =>
  html`📅 ${needsYear(time) ? `${formatDayWithYear(time)}, ` : html`<span class="only-read">${formatDay(time)}, </span>`}${weekday.format(time).replace('-feira', '')}, ${formatClock(time)}`;

export function eventCard(event: Evento) {
  const { id, title, kind, starts_at, place, city, description, checkins, checkin_done, author_sub, isMine, cancelled, distance_km } =
    event;
  const isPast = isOver(event);
  const isOn = starts_at > 0 && starts_at <= serverNow() && !isPast;
  const ride = !isPast && !cancelled && isInReach(event.city) && rideUrl(event);
  const isHere = cityOf(state.city)?.name === city; // whoever travels has chosen it, and the distance is from home
  const where = joined(place && `📍 ${place}`, city, !isHere && distance_km && `${distance_km}\u00a0km`);
  return html`
    <article class="card event ${cancelled && 'cancelled'}" id="ev-${id}" data-event="${id}">
      <div class="what">
        ${dateTile(starts_at)}
        <div class="grow">
          ${kind !== 'outro' && html`<p class="kind">${icon(KIND_ICONS[kind], 'small')}${EVENT_KIND_LABEL[kind]}</p>`}
          <h2><bdi>${title}</bdi></h2>
          <p class="meta">${starts_at > 0 && dayAndClock(starts_at)}${starts_at > 0 && where && ' · '}${where}</p>
          ${cancelled ? html`<span class="tag">Cancelado</span>` : isOn && html`<span class="meta now">Acontecendo agora</span>`}
        </div>
        <button class="icon-btn soft" data-do="share" title="Mande o link para a galera" aria-label="Compartilhar">${icon('share-2')}</button>
      </div>
      ${description && html`<p class="text">${textoRico(description)}</p>`}
      <p class="meta">Realização: <bdi>${event.author_name}</bdi>${event.author_handle && ` @${event.author_handle}`}</p>
      ${checkins > 0 && html`<p class="meta">✅ ${plural(checkins, 'check-in confirmado', 'check-ins confirmados')} no local${checkin_done && ' · você está aqui'}</p>`}
      <p class="actions">
        ${ride && html`<a class="act" href="${ride}" title="Ir de Trazi até este evento">${icon('car', 'small')}Ir de Trazi</a>`}
        ${author_sub && !isMine && html`<button class="act" data-do="talk" title="Fale com quem organiza pelo Devu Vave">💬 Falar no Devu Vave</button>`}
        ${isMine && html`<button class="act" data-do="checkin" title="QR para os participantes confirmarem presença na porta">${icon('qr-code', 'small')}Check-in (QR)</button>`}
        ${isMine && event.ticket_enabled && html`<button class="act" data-do="tickets" title="Emitir e controlar ingressos">${icon('ticket', 'small')}Ingressos</button>`}
        ${author_sub === state.user?.sub && !isPast && !cancelled && html`<button class="act" data-do="boost">${ICO_BOOST}Impulsionar (R$ 30)</button>`}
      </p>
    </article>`;
}
