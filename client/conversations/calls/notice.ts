import { $ } from '../../shell/dom/query';
import { avisoRapido } from '../../shell/toast';

const NOTICE_MS = 8000;
let timer = 0;
/** Stands on the call screen whenever there is no other notice. */
let lastingNotice = '';

/** Shows a notice where the person is looking: on the call screen, in the voice card, or else in a toast. */
export function aviso(text: string) {
  console.warn('[voz]', text);
  const box = $('#voz-overlay[open] #voz-aviso') ?? ($('#grupo-voz')?.checkVisibility() && $('#voz-live-msg'));
  if (!box) return avisoRapido(text, NOTICE_MS);
  clearNotice();
  box.textContent = text;
  timer = window.setTimeout(clearNotice, NOTICE_MS);
}

/** Shows what is wrong with a call for as long as it is. */
export function fixarAviso(text: string) {
  if (text === lastingNotice) return; // a screen reader says it once
  lastingNotice = text;
  clearNotice();
}

export function clearNotice() {
  window.clearTimeout(timer);
  for (const box of document.querySelectorAll('#voz-aviso, #voz-live-msg')) box.textContent = box.id === 'voz-aviso' ? lastingNotice : '';
}
