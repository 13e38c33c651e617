import { reloadIfReachable } from '../boot/reload';
import { element, html } from '../html';
import { retryBlock } from './retry';

/** A quick answer needs none, and would flicker. */
const DELAY_MS = 150;
const SLOW_LINE_MS = 8000;

/** While a view's section is empty, because its code is on its way, its title stands there with grey rows. `signal` ends with the visit. */
export function showPlaceholder(section: HTMLElement, title: string, signal: AbortSignal) {
  if (section.childElementCount) return;
  const block = element(html`<div class="paper placeholder"><h1>${title}</h1><p class="loading" role="status">Carregando…</p></div>`);
  const slow = () =>
    block.lastElementChild?.replaceWith(retryBlock('A conexão está lenta: esta página ainda não chegou.', reloadIfReachable));
  const timers = [window.setTimeout(() => section.before(block), DELAY_MS), window.setTimeout(slow, SLOW_LINE_MS)];
  const filled = new MutationObserver(end);
  filled.observe(section, { childList: true });
  signal.addEventListener('abort', end);

  function end() {
    timers.forEach(window.clearTimeout);
    filled.disconnect();
    block.remove();
  }
}
