import { must } from '../../shell/dom/query';
import { withBusyButton } from '../../shell/ui/busy-button';
import { toast } from '../frame/sheets';

/** Makes a button read a list again. `load` gives whether it could: a failure is told in the list's place, and not called up to date. */
export function onReload(selector: string, load: () => Promise<boolean>, done: string) {
  const button = must<HTMLButtonElement>(selector);
  button.addEventListener('click', () =>
    withBusyButton(button, async () => {
      if (await load()) toast(done);
    }),
  );
}
