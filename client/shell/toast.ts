const corner = document.createElement('div');
corner.className = 'toasts';
corner.popover = 'manual';
const toast = document.createElement('div');
toast.className = 'toast';
toast.role = 'status';
toast.hidden = true;
corner.append(toast);
let hide = 0;

/** Says in passing what just happened. What takes longer to read stays longer. */
export function avisoRapido(text: string, milliseconds = 1800) {
  toast.hidden = false;
  showCorner();
  toast.textContent = text;
  window.clearTimeout(hide);
  hide = window.setTimeout(() => {
    toast.hidden = true;
    hideEmptyCorner();
  }, milliseconds);
}

/** Leaves a bar in the corner until the function that comes back is called. */
export function showBar(bar: HTMLElement) {
  corner.prepend(bar);
  showCorner();
  return () => {
    bar.remove();
    hideEmptyCorner();
  };
}

/** Shown again each time, so that it lies over a sheet that was opened meanwhile. */
function showCorner() {
  if (!corner.isConnected) document.body.append(corner);
  corner.hidePopover();
  corner.showPopover();
}

function hideEmptyCorner() {
  if (toast.hidden && corner.childElementCount === 1) corner.hidePopover();
}
