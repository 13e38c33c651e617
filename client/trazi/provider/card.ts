import { redraw } from '../../shell/dom/redraw';
import { html, type Markup } from '../../shell/html';
import { icon } from '../../shell/ui/icon';
import { isInDoubt } from '../../shell/ui/submit';
import type { TraziSituacao } from '../records';
import { showCountdowns } from './countdown';

/** How long after the finger has left a click may still come. */
const CLICK_DELAY_MS = 100;

let pressed: Element | null = null;
/** What to draw once the finger has left. */
const postponed = new Map<Element, Markup>();

addEventListener('pointerdown', ({ target }) => (pressed = target as Element), { capture: true });
for (const end of ['pointerup', 'pointercancel'])
  addEventListener(end, () => window.setTimeout(release, CLICK_DELAY_MS), { capture: true });

function release() {
  pressed = null;
  const waiting = [...postponed];
  postponed.clear();
  for (const [box, markup] of waiting) drawCard(box, markup);
}

/**
 * Draws a part of a panel that is refreshed every few seconds. Equal markup changes nothing. Otherwise open folds stay open,
 * text that somebody has begun stays in its field, and a press that began on the old markup ends there. Folds are told apart
 * by `data-fold`, fields by their id. While somebody writes in the box nothing is drawn: the next refresh makes up for it.
 */
export function drawCard(box: Element, markup: Markup) {
  if (pressed && box.contains(pressed)) return void postponed.set(box, markup);
  postponed.delete(box);
  if (fieldsOf(box).some((field) => field === document.activeElement)) return;
  const folds = new Map(foldsOf(box).map((fold) => [fold.dataset.fold, fold.open]));
  const begun = fieldsOf(box).filter((field) => field.value !== field.defaultValue || (field.form && isInDoubt(field.form)));
  redraw(box, markup);
  showCountdowns(box);
  for (const fold of foldsOf(box)) fold.open = folds.get(fold.dataset.fold) ?? fold.open;
  for (const { id, value } of begun) {
    const field = fieldsOf(box).find((one) => one.id === id);
    if (field) field.value = value;
  }
}

const foldsOf = (box: Element) => [...box.querySelectorAll<HTMLDetailsElement>('details[data-fold]')];
const fieldsOf = (box: Element) => [...box.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>('input, textarea')];

const SIGNS: Record<TraziSituacao['tom'], string> = { ok: 'circle-check', alerta: 'circle-alert', erro: 'triangle-alert', info: 'info' };

/** What the service's staff has to say about a registration; nothing without a message. */
export const cartaoSituacao = (message: TraziSituacao | undefined) =>
  html`${
    message &&
    html`
      <div class="trazi-status-card ${message.tom}">
        ${icon(SIGNS[message.tom] ?? SIGNS.info)}
        <div>
          <p class="name">${message.titulo}</p>
          <p class="meta">${message.texto}</p>
          ${message.passo && html`<span class="tag">${message.passo}</span>`}
        </div>
      </div>`
  }`;
