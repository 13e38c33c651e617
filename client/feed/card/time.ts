import { fmtTime } from '../../shell/format';
import { html } from '../../shell/html';

/** How long ago something was published, as `redrawTimes` can write it again. */
export const timeAgo = (time: number) => html`<span data-time="${time}">${fmtTime(time)}</span>`;

/** "agora" does not stay true. */
export function redrawTimes() {
  for (const place of document.querySelectorAll<HTMLElement>('[data-time]')) {
    const text = fmtTime(Number(place.dataset.time));
    if (place.textContent !== text) place.textContent = text; // else what somebody is selecting there would be let go
  }
}
