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

/** Does what `closedby="any"` asks for, in browsers that do not know it: a tap beside the dialog closes it. */
export function closeOnOutsideTap() {
  if ('closedBy' in HTMLDialogElement.prototype) return;
  // The dialog itself has to listen: an iPhone makes no click for what only the document would hear of.
  const listen = (dialog: HTMLDialogElement) => {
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
  if (type === 'click' && isOutside && pressedOutside && dialog.getAttribute('closedby') === 'any') dismissDialog(dialog);
  pressedOutside = type === 'pointerdown' && isOutside;
}
