const corner = document.createElement('div');
corner.className = 'toasts';
corner.popover = 'manual';
const toast = document.createElement('div');
toast.className = 'toast';
toast.role = 'status';
corner.append(toast);
let hide = 0;

/** Says in passing what just happened. What takes longer to read stays longer. */
export function avisoRapido(text: string, milliseconds = 1800) {
  if (!corner.isConnected) document.body.append(corner);
  corner.hidePopover();
  corner.showPopover(); // again each time, so that it lies over a sheet that was opened meanwhile
  toast.textContent = text;
  window.clearTimeout(hide);
  hide = window.setTimeout(() => corner.hidePopover(), milliseconds);
}

const bars = document.createElement('div');
bars.className = 'toasts';

/** Leaves a bar in the corner, under whatever opens over the page, until the function that comes back is called. */
export function showBar(bar: HTMLElement) {
  if (!bars.isConnected) document.body.append(bars);
  bars.append(bar);
  return () => bar.remove();
}
