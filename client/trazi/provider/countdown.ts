import { html } from '../../shell/html';
import { serverNow } from '../../shell/net/clock';
import { contagem } from '../format';

/**
 * The time left until a moment. It ticks by itself, so that the markup stays equal while it does, and a panel that is drawn
 * again and again has nothing new to draw. Give `tickCountdowns` the panel's element.
 */
export const countdown = (until: number) => html`<span class="countdown" data-until="${until}"></span>`;

/** Writes what is left into every countdown below `root`; `drawCard` does it after each drawing. */
export function showCountdowns(root: ParentNode) {
  for (const span of root.querySelectorAll<HTMLElement>('.countdown')) {
    const left = contagem((Number(span.dataset.until) - serverNow()) / 1000);
    if (span.textContent !== left) span.textContent = left;
  }
}

export function tickCountdowns(root: ParentNode, signal: AbortSignal) {
  const timer = window.setInterval(() => showCountdowns(root), 1000);
  signal.addEventListener('abort', () => window.clearInterval(timer));
}
