const BAR_GAP_PX = 8;
const corner = document.createElement('div');
corner.className = 'toasts';
corner.popover = 'manual';
const toast = document.createElement('div');
toast.className = 'toast';
toast.role = 'status';
corner.append(toast);
let hideTimer = 0;
const bars = document.createElement('div');
bars.className = 'toasts';

/** Shows a toast about what just happened. Give a longer text more time. */
export function avisoRapido(text: string, durationMs = 1800) {
  if (!corner.isConnected) document.body.append(corner);
  corner.hidePopover();
  corner.style.setProperty('--bars', `${bars.offsetHeight && bars.offsetHeight + BAR_GAP_PX}px`); // above them, so that their buttons stay free
  corner.showPopover();
  toast.textContent = text;
  document.querySelector('dialog:modal')?.ariaNotify?.(text); // a dialog keeps screen readers from what lies outside it
  window.clearTimeout(hideTimer);
  hideTimer = window.setTimeout(() => corner.hidePopover(), durationMs);
}

const ANNOUNCED_MS = 5000;

/** Tells screen readers what others see or hear. While a dialog is open, they read only what lies inside it. */
export function announce(text: string) {
  const host = [...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body;
  const line = Object.assign(document.createElement('p'), { className: 'only-read', role: 'status' });
  host.append(line);
  window.setTimeout(() => (line.textContent = text), 100); // one that appears with its text is not read
  window.setTimeout(() => line.remove(), ANNOUNCED_MS);
}

/** Puts the toast that shows, if any, over what has just opened. */
export function raiseToast() {
  if (!corner.matches(':popover-open')) return;
  corner.hidePopover();
  corner.showPopover();
}

/** Resolves when no toast is showing: what opens unasked waits for it. */
export async function whenToastHidden() {
  while (corner.matches(':popover-open')) await new Promise((resolve) => corner.addEventListener('toggle', resolve, { once: true }));
}

/** Shows a bar in the toasts' corner, under any sheet, until the returned function is called. */
export function showBar(bar: HTMLElement) {
  if (!bars.isConnected) document.body.append(bars);
  bars.append(bar);
  return () => bar.remove();
}
