import { layoutChanged, wasTapped } from '../dom/double-tap';
import { asOneWish, showError } from '../request';

/**
 * Disables a button and shows its spinner while `action` runs. Resolves with the action's result; a failure goes to
 * `onError` (a toast by default) and resolves with undefined, as does a second call while the first is running. The button
 * is always enabled again: to leave it disabled, do so after this has resolved. A second tap after a failure is the same wish.
 */
export async function withBusyButton<Result>(
  button: HTMLButtonElement,
  action: () => Promise<Result>,
  onError: (error: unknown) => unknown = showError,
): Promise<Result | undefined> {
  if (button.ariaBusy === 'true') return;
  const hadFocus = document.activeElement === button;
  const isTapped = wasTapped(button);
  const giveFocusBack = () => {
    const focused = document.activeElement;
    if (focused?.matches('body, dialog:not([open]), dialog:not([open]) *')) button.focus({ preventScroll: true });
    // A sheet that the action has opened, or one in its place, found no focus to return when it closes.
    else focused?.closest('dialog')?.addEventListener('close', giveFocusBack, { once: true });
  };
  button.disabled = true;
  button.ariaBusy = 'true';
  try {
    return await asOneWish((button.type === 'submit' && button.form) || button, action);
  } catch (error) {
    onError(error);
  } finally {
    button.disabled = false;
    button.ariaBusy = null;
    if (isTapped) layoutChanged();
    if (hadFocus) giveFocusBack(); // disabling dropped it
  }
}
