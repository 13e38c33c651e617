import { formatClock } from '../../../../common/dates';
import { must } from '../../../shell/dom/query';
import { html, put } from '../../../shell/html';
import { serverNow } from '../../../shell/net/clock';
import { icon } from '../../../shell/ui/icon';
import type { ResultadoLeitura } from './result';
import { signalResult } from './signals';

/** How long a result fills the screen. */
export const RESULT_MS = 2500;
const HISTORY_LENGTH = 12;

const ICONS = { ok: 'check', dup: 'triangle-alert', off: 'x', fila: 'clock' };

/** Shows each result over the whole screen, counts who came in, and lists the last ones. */
export function startResults(page: HTMLElement) {
  const box = must('.result', page);
  let entries = 0;
  let history: (ResultadoLeitura & { hora: string })[] = [];
  let timer = 0;
  const hide = () => (box.className = 'result only-read');
  box.addEventListener('click', hide);
  must('.type-code input', page).addEventListener('input', hide); // the next code is being typed under it

  return function mostrar(result: ResultadoLeitura, fromQueue = false) {
    if (result.estado === 'ok') must('.score b', page).textContent = String(++entries);
    history = [{ ...result, hora: formatClock(serverNow()) }, ...history].slice(0, HISTORY_LENGTH);
    put(must('.history', page), html`${history.map(historyRow)}`);
    if (fromQueue) return;
    const { estado, titulo, detalhe } = result;
    put(box, html`${icon(ICONS[estado])}<b>${titulo}</b>${detalhe && html`<span><bdi>${detalhe}</bdi></span>`}`);
    box.className = `result full ${estado}`;
    window.clearTimeout(timer);
    timer = window.setTimeout(hide, RESULT_MS);
    signalResult(estado);
  };
}

const historyRow = ({ estado, titulo, detalhe, hora }: ResultadoLeitura & { hora: string }) => html`
  <li class="${estado}"><p class="grow"><b>${titulo}</b>${detalhe && html`<span class="meta"><bdi>${detalhe}</bdi></span>`}</p><time class="meta">${hora}</time></li>`;
