import { $ } from '../../shell/dom/query';

const NOTICE_MS = 6000;
let timer = 0;

/** Shows a text in the radio's message line for six seconds. */
export function aviso(text: string) {
  const line = $('#radio-msg');
  if (!line) return console.warn('[radio]', text);
  line.textContent = text;
  line.hidden = false;
  line.hidePopover();
  line.showPopover(); // again each time, so that it lies over a sheet that was opened meanwhile
  window.clearTimeout(timer);
  timer = window.setTimeout(() => retirarAviso(text), NOTICE_MS);
}

/** The dot "canal movimentado" beside the radio's name: in the menu, and on a phone in the bottom bar. */
export function showDot(shown: boolean) {
  for (const dot of document.querySelectorAll<HTMLElement>('.radio-dot')) dot.hidden = !shown;
}

/** Takes a notice back that is no longer true. */
export function retirarAviso(text: string) {
  const line = $('#radio-msg');
  if (line?.textContent !== text) return;
  line.hidePopover(); // an open one would keep the app from showing anything by itself
  line.hidden = true;
}
