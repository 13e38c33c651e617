const corner = document.createElement('div');
corner.className = 'toasts';
corner.popover = 'manual';
const toast = document.createElement('div');
toast.className = 'toast';
toast.role = 'status';
corner.append(toast);
let hide = 0;

/** Says in passing what just happened. */
export function avisoRapido(text: string) {
  if (!corner.isConnected) document.body.append(corner);
  corner.hidePopover();
  corner.showPopover(); // again each time, so that it lies over a sheet that was opened meanwhile
  toast.textContent = text;
  window.clearTimeout(hide);
  hide = window.setTimeout(() => corner.hidePopover(), 1800);
}
