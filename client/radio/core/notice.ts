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
  timer = window.setTimeout(() => (line.hidden = true), NOTICE_MS);
}
