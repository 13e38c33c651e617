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
/** Between the bars and the edge that they float above. */
const BARS_MARGIN_PX = 12;
// The page keeps that much room for them: see `--floor`.
new ResizeObserver(() => {
  document.body.style.setProperty('--bars', `${bars.offsetHeight && bars.offsetHeight + BARS_MARGIN_PX}px`);
}).observe(bars);

const MIN_SHOWN_MS = 1800;
const MS_PER_LETTER = 60;

/** Shows a toast about what just happened, for as long as it takes to read. */
export function avisoRapido(text: string, durationMs = Math.max(MIN_SHOWN_MS, text.length * MS_PER_LETTER)) {
  if (!corner.isConnected) document.body.append(corner);
  corner.hidePopover();
  corner.showPopover();
  toast.textContent = text;
  const dialog = topDialog(); // it keeps screen readers from what lies outside it
  if (dialog?.ariaNotify) dialog.ariaNotify(text);
  else if (dialog) announce(text);
  window.clearTimeout(hideTimer);
  hideTimer = window.setTimeout(() => corner.hidePopover(), durationMs);
}

/** The one with the focus: another one that stands later in the page may lie under it, as under a call that comes in. */
const topDialog = () =>
  document.activeElement?.closest<HTMLDialogElement>('dialog:modal') ??
  [...document.querySelectorAll<HTMLDialogElement>('dialog:modal')].at(-1);

const ANNOUNCED_MS = 5000;

/** Tells screen readers what others see or hear. While a dialog is open, they read only what lies inside it. */
export function announce(text: string) {
  const dialog = topDialog();
  const line = Object.assign(document.createElement('p'), { className: 'only-read', role: 'status' });
  (dialog ?? document.body).append(line);
  // One that appears with its text is not read.
  window.setTimeout(() => {
    if (topDialog() === dialog) line.textContent = text;
    else announce(text); // the dialog has closed, or another one lies over the line
  }, 100);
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
