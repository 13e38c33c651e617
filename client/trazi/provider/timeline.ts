import { formatClock } from '../../../common/dates';
import { $ } from '../../shell/dom/query';
import { redraw } from '../../shell/dom/redraw';
import { html } from '../../shell/html';
import { serverNow } from '../../shell/net/clock';
import type { TraziRide } from '../records';
import './timeline.css';

/** Draws what has happened to a ride, on the screen that follows it. */
export function traziRenderTimeline(ride: TraziRide) {
  window.currentTraziRide = ride;
  const list = $('#track-timeline');
  if (!list) return;
  const events = ride.timeline ?? [];
  redraw(
    list,
    html`${events.map(
      ({ rotulo, em }, i) => html`
        <li class="${i === events.length - 1 ? 'atual' : ''}" ${i === events.length - 1 && html`aria-current="step"`}>
          <span class="name">${rotulo}</span> <time class="meta">${formatClock(em || serverNow())}</time>
        </li>`,
    )}`,
  );
}
