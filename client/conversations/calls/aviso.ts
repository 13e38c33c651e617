import { $ } from '../../shell/dom/query';
import { avisoRapido } from '../../shell/toast';
import { overlayAberto } from './overlay';

const SHOWN = 8000;
let timer = 0;

/** Says something about a call or a voice room where the person is looking. */
export function aviso(text: string) {
  console.warn('[voz]', text);
  const line = overlayAberto() ? $('#voz-aviso') : lineOfRoom();
  if (!line) return avisoRapido(text, SHOWN);
  line.textContent = text;
  window.clearTimeout(timer);
  timer = window.setTimeout(() => (line.textContent = ''), SHOWN);
}

/** The line in a group's voice card, where that is on screen. */
function lineOfRoom() {
  const card = $('#grupo-voz');
  const { top = 0, bottom = 0 } = card?.getBoundingClientRect() ?? {};
  const line = bottom > 0 && top < innerHeight && $('#voz-live-msg');
  if (line) line.hidden = false;
  return line;
}
