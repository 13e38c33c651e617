import { layoutChanged } from '../../shell/dom/double-tap';
import { isMissing, isOutdated } from '../../shell/request';
import { withBusyButton } from '../../shell/ui/busy-button';
import { errorText } from './request';
import { toast } from './sheets';
import { atualizarTudo } from './tabs';

type Action = (value: string, button: HTMLButtonElement) => Promise<unknown>;

const actions: Record<string, { run: Action; fallback?: string }> = {};

/**
 * Says what the buttons with an attribute do, such as "data-remove-post"; its value comes first. The button waits meanwhile, and
 * a failure is told in a toast, by `fallback` where it has no words. Works for buttons that are drawn later, too. A button carries one such attribute.
 */
export const onAction = (attribute: `data-${string}`, run: Action, fallback?: string) => (actions[attribute] = { run, fallback });

document.addEventListener('click', ({ target }) => {
  const button = (target as Element).closest('button');
  const attribute = button?.getAttributeNames().find((name) => name in actions);
  const action = actions[attribute ?? ''];
  if (!button || !attribute || !action) return;
  const run = () => action.run(button.getAttribute(attribute) ?? '', button);
  void withBusyButton(button, run, (error) => {
    toast(errorText(error, action.fallback));
    // A colleague was quicker.
    if (isOutdated(error) || isMissing(error))
      void atualizarTudo()
        .catch(() => {})
        .then(layoutChanged);
  });
});
