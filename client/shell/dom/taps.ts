import { reloadIfReachable } from '../boot/reload';
import { showError } from '../request';

export type TapHandler = (element: HTMLElement, event: MouseEvent) => unknown;

/** Delegates taps on `selector` to a handler whose code is loaded by the first of them. A tap waits for it and is never lost. */
export function onTap(selector: string, load: () => Promise<TapHandler>) {
  let failedBefore = false;
  document.addEventListener('click', async (event) => {
    const element = (event.target as Element).closest<HTMLElement>(selector);
    if (!element) return;
    event.preventDefault();
    try {
      const handle = await load().catch((error) => {
        if (failedBefore) return reloadIfReachable;
        failedBefore = true;
        throw error;
      });
      await handle(element, event);
    } catch (error) {
      showError(error);
    }
  });
}
