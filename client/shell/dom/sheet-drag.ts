import { dismissDialog } from './dialogs';

/** The strip at a sheet's top in which its handle is drawn. */
const HANDLE_HEIGHT_PX = 28;
/** A drag of this length closes any sheet; a low one closes at half of its height. */
const CLOSE_DISTANCE_PX = 96;

const SHEET = '.sheet:is(dialog, [popover])';

let dragging = false;

/** Lets every sheet that shows a handle be dragged down by it, or by its heading, and closed that way. */
export function enableSheetDrag() {
  document.addEventListener('pointerdown', (event) => {
    const sheet = (event.target as Element).closest<HTMLElement>(SHEET);
    if (sheet && event.isPrimary && !event.button && isOnHandle(sheet, event)) followPointer(sheet, event);
  });
  // A popover that opens is toggled, a dialog takes the focus.
  for (const type of ['toggle', 'focusin']) document.addEventListener(type, ({ target }) => guardScrolling(target as Element), true);
  for (const sheet of document.querySelectorAll(SHEET)) guardScrolling(sheet);
}

/** The handle is a pseudo-element, which takes no `touch-action`; the listener has to be there before the touch begins. */
function guardScrolling(element: Element) {
  element.closest(SHEET)?.addEventListener('touchmove', preventWhileDragging, { passive: false });
}

function preventWhileDragging(event: Event) {
  if (dragging) event.preventDefault();
}

function isOnHandle(sheet: HTMLElement, { target, clientY }: PointerEvent) {
  if (getComputedStyle(sheet, '::before').display === 'none') return false;
  if (target !== sheet) return !!(target as Element).closest('.sheet-head') && !(target as Element).closest('a, button, input, select');
  const fromTop = clientY - sheet.getBoundingClientRect().top;
  return fromTop >= 0 && fromTop <= HANDLE_HEIGHT_PX;
}

function followPointer(sheet: HTMLElement, start: PointerEvent) {
  dragging = true;
  const drag = new AbortController();
  const distanceAt = ({ clientY }: PointerEvent) => Math.max(0, clientY - start.clientY);
  const listen = (type: 'pointermove' | 'pointerup' | 'pointercancel', listener: (event: PointerEvent) => void) =>
    addEventListener(type, (event) => event.pointerId === start.pointerId && listener(event), { signal: drag.signal });

  function release() {
    dragging = false;
    drag.abort();
    sheet.style.transition = sheet.style.translate = '';
  }

  listen('pointermove', (event) => {
    sheet.style.transition = 'none';
    sheet.style.translate = `0 ${distanceAt(event)}px`;
  });
  listen('pointercancel', release);
  listen('pointerup', (event) => {
    release();
    if (distanceAt(event) >= Math.min(CLOSE_DISTANCE_PX, sheet.offsetHeight / 2)) dismiss(sheet);
  });
}

function dismiss(sheet: HTMLElement) {
  if (sheet instanceof HTMLDialogElement) dismissDialog(sheet);
  else sheet.hidePopover();
}
