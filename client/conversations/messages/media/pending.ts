import { element, html, put } from '../../../shell/html';
import { PA_ICONE } from '../icons';
import type { PendingMedia } from '../records';

let strip: HTMLElement | undefined;

/** Shows at the edge of every view an eye for each file that waits to be opened. */
export function renderPrMediaGuard(waiting: PendingMedia[]) {
  if (!strip) {
    if (!waiting.length) return;
    strip = element(html`<div id="pr-media-guard" role="group" aria-label="Mídias pendentes"></div>`);
    document.body.append(strip);
  }
  strip.hidden = !waiting.length;
  put(
    strip,
    html`${waiting.map(
      ({ mid, who }) =>
        html`<button class="icon-btn floating" data-mid="${mid}" title="Mídia pendente de ${who}" aria-label="Mídia pendente de ${who}">${PA_ICONE.olho}</button>`,
    )}`,
  );
}

/** A file was opened: nothing waits there any more. */
export function dropFromGuard(message: number) {
  strip?.querySelector(`[data-mid="${message}"]`)?.remove();
  if (strip && !strip.childElementCount) strip.hidden = true;
}
