import { redraw } from '../../../shell/dom/redraw';
import { element, html } from '../../../shell/html';
import { PA_ICONE } from '../icons';
import type { PendingMedia } from '../records';
import './pending.css';

let strip: HTMLElement | undefined;
let pending: PendingMedia[] = [];

/** Shows an eye for each unopened file, at the edge of every view. */
export function renderPrMediaGuard(media: PendingMedia[]) {
  pending = media;
  if (!strip) {
    if (!pending.length) return;
    strip = element(html`<div id="pr-media-guard" role="group" aria-label="Mídias pendentes"></div>`);
    document.body.append(strip);
  }
  strip.hidden = !pending.length;
  redraw(
    strip,
    html`${pending.map(
      ({ mid, who }) =>
        html`<button class="icon-btn floating" data-mid="${mid}" title="Mídia pendente de ${who}" aria-label="Mídia pendente de ${who}">${PA_ICONE.olho}</button>`,
    )}`,
  );
}

export const removePendingMedia = (messageId: number) => renderPrMediaGuard(pending.filter(({ mid }) => mid !== messageId));
