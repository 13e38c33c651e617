import { formatDayAndClock } from '../../../common/dates';
import { textoRico } from '../../shell/format';
import { html } from '../../shell/html';
import { state } from '../../shell/state';
import { ICO_BOOST } from '../../shell/ui/boost';
import { dateTile } from '../../shell/ui/date-tile';
import { icon } from '../../shell/ui/icon';
import type { Evento } from '../records';
import { isOver, rideUrl } from './ride';

/** "18 de jul., 19:05"; empty for an event without a date. */
export const eventDate = ({ starts_at }: Pick<Evento, 'starts_at'>) => (starts_at ? formatDayAndClock(starts_at) : '');

export function eventCard(event: Evento) {
  const { id, title, starts_at, place, city, description, checkins, checkin_done, author_sub, isMine, cancelled, distance_km } = event;
  const isPast = isOver(event);
  const isOn = starts_at > 0 && starts_at <= Date.now() && !isPast;
  const ride = !isPast && !cancelled && rideUrl(event);
  const details = [eventDate(event) && `📅 ${eventDate(event)}`, place && `📍 ${place}`, city, distance_km && `${distance_km} km`];
  return html`
    <article class="card event ${cancelled && 'cancelled'}" id="ev-${id}" data-event="${id}">
      <div class="what">
        ${dateTile(starts_at)}
        <div class="grow">
          <h2><bdi>${title}</bdi></h2>
          <p class="meta">${details.filter(Boolean).join(' · ')}</p>
          ${cancelled ? html`<span class="tag">Cancelado</span>` : isOn && html`<span class="meta now">Acontecendo agora</span>`}
        </div>
        <button class="icon-btn soft" data-do="share" title="Mande o link para a galera" aria-label="Compartilhar">${icon('share-2')}</button>
      </div>
      ${description && html`<p class="text">${textoRico(description)}</p>`}
      ${checkins > 0 && html`<p class="meta">✅ ${checkins} ${checkins === 1 ? 'check-in confirmado' : 'check-ins confirmados'} no local${checkin_done && ' · você está aqui'}</p>`}
      <p class="actions">
        ${ride && html`<a class="btn quiet small" href="${ride}" title="Ir de Trazi até este evento">${icon('car', 'small')}Ir de Trazi</a>`}
        ${author_sub && !isMine && html`<button class="btn quiet small" data-do="talk" title="Fale com quem organiza pelo Devu Vave">💬 Falar no Devu Vave</button>`}
        ${isMine && html`<button class="btn quiet small" data-do="checkin" title="QR para os participantes confirmarem presença na porta">${icon('qr-code', 'small')}Check-in (QR)</button>`}
        ${isMine && event.ticket_enabled && html`<button class="btn quiet small" data-do="tickets" title="Emitir e controlar ingressos">${icon('ticket', 'small')}Ingressos</button>`}
      </p>
      ${author_sub === state.user?.sub && !isPast && !cancelled && html`<p class="actions"><button class="btn quiet small" data-do="boost">${ICO_BOOST}Impulsionar (R$ 30)</button></p>`}
    </article>`;
}
