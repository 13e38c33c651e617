/** Calls `listener` after any dialog of the page has opened or closed. Not every browser fires `toggle` on dialogs. */
export function onDialogToggle(listener: (dialog: HTMLDialogElement) => unknown) {
  const observer = new MutationObserver((changes) => {
    for (const { target } of changes) if (target instanceof HTMLDialogElement) listener(target);
  });
  observer.observe(document.body, { subtree: true, attributeFilter: ['open'] });
}

/** As Escape does: a dialog may refuse in its `cancel` listener. */
export function dismissDialog(dialog: HTMLDialogElement) {
  if (dialog.dispatchEvent(new Event('cancel', { cancelable: true }))) dialog.close();
}

/**
 * Closes a dialog with `closedby="any"` by a tap beside it. Browsers that know the attribute close as soon as the finger is
 * lifted, and then some of them give the tap to what lies below; others do not close at all.
 */
export function closeOnOutsideTap() {
  // The dialog itself has to listen: an iPhone makes no click for what only the document would hear of.
  const listen = (dialog: HTMLDialogElement) => {
    if (dialog.getAttribute('closedby') !== 'any') return;
    dialog.setAttribute('closedby', 'closerequest');
    for (const type of ['pointerdown', 'click'] as const) dialog.addEventListener(type, followTap);
  };
  document.querySelectorAll('dialog').forEach(listen);
  onDialogToggle(listen);
}

/** Whoever selects text and lets go beside the dialog has not tapped there. */
let pressedOutside = false;

function followTap({ type, target, currentTarget, clientX: x, clientY: y }: MouseEvent) {
  const dialog = currentTarget as HTMLDialogElement;
  const { left, right, top, bottom } = dialog.getBoundingClientRect();
  const isOutside = target === dialog && (x < left || x > right || y < top || y > bottom);
  if (type === 'click' && isOutside && pressedOutside) dismissDialog(dialog);
  pressedOutside = type === 'pointerdown' && isOutside;
}
