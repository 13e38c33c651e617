/** Calls `listener` after any dialog of the page has opened or closed. Not every browser fires `toggle` on dialogs. */
export function onDialogToggle(listener: (dialog: HTMLDialogElement) => unknown) {
  const observer = new MutationObserver((changes) => {
    for (const { target } of changes) if (target instanceof HTMLDialogElement) listener(target);
  });
  observer.observe(document.body, { subtree: true, attributeFilter: ['open'] });
}
