import { fmtTime } from '../../shell/format';
import { html } from '../../shell/html';

/** How long ago something was published, as `redrawTimes` can write it again. */
export const timeAgo = (time: number) => html`<span data-time="${time}">${fmtTime(time)}</span>`;

/** After a while away, "agora" is no longer true. */
export function redrawTimes() {
  for (const place of document.querySelectorAll<HTMLElement>('[data-time]')) place.textContent = fmtTime(Number(place.dataset.time));
}
